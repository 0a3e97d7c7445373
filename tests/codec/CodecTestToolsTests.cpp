#include "codec/CodecTestTools.h"
#include "tests/codec/TestFiles.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>

TEST_CASE ("A dumped buffer is a WAV file that can be decoded and timed")
{
    const auto signal = olac::test::makeSignal (2, 3000);
    const auto file = orva::test::testHome().getChildFile ("dump.wav");
    olac::dumpToWavFile (olac::test::makeSignal (1, 9000), file.getFullPathName());
    olac::dumpToWavFile (signal, file.getFullPathName());

    juce::AudioBuffer<float> decoded;
    double speed = 0.0;
    olac::decodeBenchmark (decoded, file, speed);

    CHECK (speed > 0.0);
    REQUIRE (decoded.getNumChannels() == 2);
    REQUIRE (decoded.getNumSamples() == 3000);

    for (int i = 0; i < 3000; ++i)
        CHECK (std::abs (decoded.getSample (1, i) - signal.getSample (1, i)) < 1.0e-4f);

    const auto getProblem = [&]() -> juce::String
    {
        try                                 { olac::decodeBenchmark (decoded, file, speed); return {}; }
        catch (const juce::String& text)    { return text; }
    };

    file.replaceWithText ("no audio");
    CHECK (getProblem() == "File dump.wav can not be opened");
    file.deleteFile();
    CHECK (getProblem() == "File " + file.getFullPathName() + " does not exist");
}
