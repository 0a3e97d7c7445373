/*  fuzz READER NEW_INPUTS_FOLDER KNOWN_INPUTS_FOLDER [OPTION...]

    Runs one of the readers (Readers.cpp) with ever new inputs: seconds in ./test --asan, minutes with --long. An input that ends or hangs the
    reader, or fills the memory, is saved in the first folder. Once it is mended, add it to tests/fuzzers/corpus. The options are those of libFuzzer. */

#include "tests/fuzzers/Readers.h"
#include "tests/support/player/RunLength.h"

#include <juce_events/juce_events.h>

static const orva::test::FuzzedReader* reader = nullptr;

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

    arguments = { (*argv)[0], "-max_total_time=" + std::to_string (orva::test::isLongRun() ? 300 : 10), "-timeout=10", "-rss_limit_mb=2500", "-verbosity=0", "-print_final_stats=1",
                  "-artifact_prefix=" + newInputs.getFullPathName().toStdString() + "/" };
    arguments.insert (arguments.end(), *argv + 2, *argv + *argc);

    for (auto& argument : arguments)
        pointers.push_back (argument.data());

    pointers.push_back (nullptr);
    *argc = (int) arguments.size();
    *argv = pointers.data();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput (const uint8_t* data, size_t numBytes)
{
    reader->read (data, numBytes);
    return 0;
}
