/*  fuzz READER NEW_INPUTS_FOLDER KNOWN_INPUTS_FOLDER [OPTION...]

    Runs one of the readers (Readers.cpp) with ever new inputs: seconds in ./test --asan, minutes with --long. An input that ends or hangs the
    reader, or fills the memory, is saved in the first folder. Once it is mended, add it to tests/fuzzers/corpus. The options are those of libFuzzer. */

#include "tests/fuzzers/Readers.h"
#include "tests/support/player/RunLength.h"

#include <juce_events/juce_events.h>

static const orva::test::FuzzedReader* reader = nullptr;

extern "C" size_t LLVMFuzzerMutate (uint8_t* data, size_t numBytes, size_t mostBytes);

extern "C" int LLVMFuzzerInitialize (int* argc, char*** argv)
{
    static const auto* const initialiser = new juce::ScopedJuceInitialiser_GUI();      // never ends: what it would delete is gone when the program exits
    juce::ignoreUnused (initialiser);
    static std::vector<std::string> arguments;
    static std::vector<char*> pointers;

    if (*argc < 4)
    {
        std::cerr << "fuzz READER NEW_INPUTS_FOLDER KNOWN_INPUTS_FOLDER [OPTION...]\n";
        exit (2);
    }

    for (const auto& known : orva::test::getFuzzedReaders())
        if (std::strcmp (known.name, (*argv)[1]) == 0)
            reader = &known;

    if (reader == nullptr)
    {
        std::cerr << "There is no reader " << (*argv)[1] << "\n";
        exit (2);
    }

    const auto newInputs = juce::File::getCurrentWorkingDirectory().getChildFile (juce::CharPointer_UTF8 ((*argv)[2]));
    newInputs.createDirectory();

    arguments = { (*argv)[0], "-max_total_time=" + std::to_string (orva::test::isLongRun() ? 300 : 10), "-timeout=10", "-rss_limit_mb=2500", "-max_len=100000", "-len_control=0", "-verbosity=0", "-print_final_stats=1",
                  "-artifact_prefix=" + newInputs.getFullPathName().toStdString() + "/" };
    arguments.insert (arguments.end(), *argv + 2, *argv + *argc);

    for (auto& argument : arguments)
        pointers.push_back (argument.data());

    pointers.push_back (nullptr);
    *argc = (int) arguments.size();
    *argv = pointers.data();
    return 0;
}

/** libFuzzer changes an input here and there. Time and memory are lost to what is there very often: one letter, element or frame. */
extern "C" size_t LLVMFuzzerCustomMutator (uint8_t* data, size_t numBytes, size_t mostBytes, unsigned int seed)
{
    juce::Random random (seed);

    if (numBytes == 0 || random.nextInt (20) > 0)
        return LLVMFuzzerMutate (data, numBytes, mostBytes);

    const std::vector<uint8_t> input (data, data + numBytes);
    const auto start = random.nextInt ((int) numBytes), length = 1 + random.nextInt (juce::jmin (200, (int) numBytes - start));
    const auto mostTimes = (mostBytes - numBytes) / (size_t) length, times = mostTimes >> random.nextInt (16);
    auto* end = std::copy_n (input.data(), start, data);

    for (size_t i = 0; i <= times; ++i)
        end = std::copy_n (input.data() + start, length, end);

    return (size_t) (std::copy (input.begin() + start + length, input.end(), end) - data);
}

extern "C" int LLVMFuzzerTestOneInput (const uint8_t* data, size_t numBytes)
{
    reader->read (data, numBytes);
    return 0;
}
