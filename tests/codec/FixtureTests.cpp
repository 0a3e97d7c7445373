#include "codec/OrvaLosslessAudioFormatReader.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>

using namespace olac;

/** A file written by hand and the samples that it stands for; see fixtures/README.md. */
struct Fixture
{
    explicit Fixture (const juce::File& file)
    {
        juce::String section;

        for (const auto& line : juce::StringArray::fromLines (file.loadFileAsString()))
        {
            auto words = juce::StringArray::fromTokens (line.upToFirstOccurrenceOf ("#", false, false), true);
            words.removeEmptyStrings();

            if (words[0].endsWithChar (':'))
                section = words[0];
            else if (words[0].isEmpty())
                continue;
            else if (section == "bytes:")
                for (const auto& word : words)
                    bytes.push_back ((uint8_t) word.getHexValue32());
            else
                addFrames (words);
        }
    }

    /** One frame, or several equal ones where an "x20" follows it. */
    void addFrames (juce::StringArray words)
    {
        int count = 1;

        if (const auto last = words[words.size() - 1]; last.startsWithChar ('x'))
        {
            count = last.substring (1).getIntValue();
            words.remove (words.size() - 1);
        }

        frames.insert (frames.end(), (size_t) count, words);
    }

    /** "-100" is the stored value, "-100/4" one that is scaled up by 4. */
    static float getValue (const juce::String& word)
    {
        const auto scale = word.contains ("/") ? word.fromFirstOccurrenceOf ("/", false, false).getFloatValue() : 1.0f;
        return word.getFloatValue() / scale / 32767.0f;
    }

    std::vector<uint8_t> bytes;
    std::vector<juce::StringArray> frames;
};

TEST_CASE ("Files written by hand are read as their authors meant them")
{
    const auto files = orva::test::testFile ("codec/fixtures").findChildFiles (juce::File::findFiles, false, "*.txt");
    REQUIRE (! files.isEmpty());

    for (const auto& file : files)
    {
        const auto name = file.getFileName().toStdString();
        CAPTURE (name);
        const Fixture fixture (file);
        OrvaLosslessAudioFormatReader reader (new juce::MemoryInputStream (fixture.bytes.data(), fixture.bytes.size(), false));
        REQUIRE (reader.lengthInSamples >= (juce::int64) fixture.frames.size());
        REQUIRE ((int) reader.numChannels == fixture.frames.front().size());

        const auto numChannels = (int) reader.numChannels, length = (int) reader.lengthInSamples;
        juce::AudioBuffer<float> samples (numChannels, length);
        reader.read (&samples, 0, length, 0, true, true);

        for (int channel = 0; channel < numChannels; ++channel)
            for (int i = 0; i < length; ++i)
            {
                CAPTURE (i);
                const auto expected = i < (int) fixture.frames.size() ? Fixture::getValue (fixture.frames[(size_t) i][channel]) : 0.0f;
                REQUIRE (samples.getSample (channel, i) == doctest::Approx (expected).epsilon (1.0e-6));
            }
    }
}
