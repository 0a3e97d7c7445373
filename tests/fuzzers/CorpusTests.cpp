#include "tests/fuzzers/Readers.h"

#include <doctest/doctest.h>

using namespace orva::test;

TEST_CASE ("inputs that once did harm do none, and neither does any part of them")
{
    constexpr double longestRead = 2000.0;      // milliseconds, in a build with sanitizers
    const juce::File corpus (ORVA_FUZZER_CORPUS);

    for (const auto& reader : getFuzzedReaders())
    {
        const auto inputs = corpus.getChildFile (reader.name).findChildFiles (juce::File::findFiles, false);
        REQUIRE_MESSAGE (! inputs.isEmpty(), reader.name);

        for (const auto& input : inputs)
        {
            CAPTURE (input.getFullPathName());
            juce::MemoryBlock data;
            REQUIRE (input.loadFileAsData (data));
            const auto start = juce::Time::getMillisecondCounterHiRes();

            // A copy of just that size, so that the address sanitizer sees who reads on.
            for (size_t numBytes = data.getSize(), step = 1 + numBytes / 20;; numBytes -= step)
            {
                const juce::MemoryBlock part (data.getData(), numBytes);
                reader.read (part.getData(), part.getSize());

                if (numBytes < step)
                    break;
            }

            CHECK (juce::Time::getMillisecondCounterHiRes() - start < longestRead);
        }
    }
}
