/*
 * Encodes generated signals, reads them back through streamed, memory-mapped and section readers,
 * and compares the result with a second, plain calculation of what the format stores. getExpected
 * does that calculation, and matches compares a buffer with it, whichever storage the buffer uses.
 * The later tests cover what a mapped file does when it is mapped in part, read under a realtime
 * guard, or overwritten while it is open. A mapped reader must map the part it needs before it can
 * be read.
 */
#include "codec/OlacSubSectionReader.h"
#include "codec/OrvaLosslessAudioFormat.h"
#include "tests/codec/TestFiles.h"
#include "tests/support/RealtimeGuard.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>

using namespace olac;

/** A sample as files hold it: 16 bits, scaled up by a number of bits. */
struct StoredSample
{
    // For example, 26213 with a shift of 4 is 26213 / (32767 * 16), about 0.05.
    float toFloat() const { return (float) (value / (32767.0 * (1 << shift))); }

    int value = 0, shift = 0;
};

/** Rounds a signal as the format promises, here in plain steps of its own. */
static std::vector<std::vector<StoredSample>> getExpected (const juce::AudioBuffer<float>& signal, const EncoderOptions& options)
{
    std::vector<std::vector<StoredSample>> result;

    for (int channel = 0; channel < signal.getNumChannels(); ++channel)
    {
        auto& stored = result.emplace_back ((size_t) signal.getNumSamples());
        const auto* source = signal.getReadPointer (channel);

        // Each chunk of 1024 samples gets its own shift from its own peak. The last chunk may be
        // shorter.
        for (size_t start = 0; start < stored.size(); start += 1024)
        {
            const auto end = std::min (stored.size(), start + 1024);
            int largest = 0;

            for (auto i = start; i < end; ++i)
            {
                // Clamping first keeps -32768 out, so the absolute value below is at most 32767.
                stored[i].value = (int) std::nearbyint (std::clamp (source[i] * 32767.0, -32767.0, 32767.0));
                largest = std::max (largest, std::abs (stored[i].value));
            }

            int shift = 0;

            // Finds the largest shift, up to 8, that keeps the peak below 32768. A peak of 1638
            // gives 4, since 1638 * 16 is 26208 and one more doubling would be too much.
            while (shift < 8 && largest << (shift + 1) < 32768)
                ++shift;

            // Only chunks whose peak is below 2048 are scaled, because 2048 leaves room for just 3
            // bits. Silence would reach a shift of 8, so it is excluded by itself. Skipped chunks
            // keep the rounded values from above with a shift of 0.
            if (options.normalisation == EncoderOptions::Normalisation::off || largest == 0 || shift < 4)
                continue;

            // Starts from the source again rather than from the rounded value, which is where the
            // extra precision comes from. This conversion cuts off towards zero instead of
            // rounding: 0.05 * 16 * 32767 is about 26213.6 and gives 26213. The shift leaves
            // enough headroom that the result still fits into 16 bits.
            for (auto i = start; i < end; ++i)
                stored[i] = { (int) (source[i] * (float) (1 << shift) * 32767.0f), shift };
        }
    }

    return result;
}

/** Compares a part of a buffer with what the file should hold from a position on; beyond its end that is silence. */
static bool matches (const SampleBuffer& buffer, int bufferStart, int numSamples, const std::vector<std::vector<StoredSample>>& expected, int64_t position)
{
    // Always two channels, as the conversion below is asked for two outputs even if the buffer has
    // one channel.
    juce::AudioBuffer<float> converted (2, buffer.getNumSamples());

    if (! buffer.isFloatingPoint())
        buffer.convertToFloatWithNormalisation (converted.getArrayOfWritePointers(), 2, 0, buffer.getNumSamples());

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        // With a mono file every channel of the buffer is compared with the same samples.
        const auto& stored = expected[std::min ((size_t) channel, expected.size() - 1)];

        for (int i = 0; i < numSamples; ++i)
        {
            const auto index = position + i;
            // A position before the start or past the end gets a default sample, which is 0 with
            // no shift. The tolerance below is relative, so there the buffer must hold exactly 0.
            const auto sample = index >= 0 && index < (int64_t) stored.size() ? stored[(size_t) index] : StoredSample();
            const auto actual = buffer.isFloatingPoint() ? buffer.getFloatSamples (channel)[bufferStart + i]
                                                         : converted.getSample (channel, bufferStart + i);

            // Multiplying by 1 / 32767 rounds twice.
            if (std::abs (actual - sample.toFloat()) > 2.0e-7f * std::abs (sample.toFloat()))
                return false;

            // The 16-bit samples must equal the stored ones before any scaling is applied. A
            // buffer that held the scaled-back values without ranges would be close as floats, but
            // fails here.
            if (! buffer.isFloatingPoint() && buffer.getFixedSamples (channel)[bufferStart + i] != sample.value)
                return false;
        }
    }

    return true;
}

TEST_CASE ("What was written is read back from any position, in every kind of buffer")
{
    const auto file = orva::test::testHome().getChildFile ("sample.ch1");
    // Ends inside the fifth block, so the last block is only partly filled.
    constexpr auto length = 4 * 4096 + 1700;

    for (const auto numChannels : { 1, 2 })
        for (const auto normalisation : { EncoderOptions::Normalisation::off, EncoderOptions::Normalisation::perChunk })
            for (const auto samplesPerWrite : { 1000, 4096, 9000, length })
            {
                CAPTURE (numChannels);
                CAPTURE ((int) normalisation);
                CAPTURE (samplesPerWrite);

                EncoderOptions options;
                options.normalisation = normalisation;
                const auto signal = test::makeSignal (numChannels, length);
                const auto expected = getExpected (signal, options);
                const auto data = test::encode (signal, options, samplesPerWrite);
                REQUIRE (file.replaceWithData (data.getData(), data.getSize()));

                OrvaLosslessAudioFormat format;
                std::unique_ptr<juce::AudioFormatReader> streamed (format.createReaderFor (file.createInputStream().release(), true));
                std::unique_ptr<juce::MemoryMappedAudioFormatReader> mapped (format.createMemoryMappedReader (file));
                REQUIRE (mapped->mapEntireFile());
                // The file only knows whole blocks, so 18084 samples become 20480, and the padding
                // reads as silence.
                REQUIRE (streamed->lengthInSamples == 5 * 4096);
                REQUIRE ((int) streamed->numChannels == numChannels);

                constexpr auto sectionStart = 777;
                // Asks for more than there is, and the section is cut at the end of the file:
                // 20480 - 777 is 19703 samples.
                OlacSubSectionReader section (dynamic_cast<OlacMemoryMappedAudioFormatReader&> (*mapped), sectionStart, 100000);
                REQUIRE (section.lengthInSamples == 5 * 4096 - sectionStart);

                // The fixed seed gives each combination the same reads, so a failure can be
                // repeated.
                juce::Random random (5);
                int numWrong = 0;

                for (int i = 0; i < 60; ++i)
                {
                    // Every third read can be long enough to cross several blocks, while the
                    // others mostly stay within one or two.
                    const auto numSamples = 1 + random.nextInt (i % 3 == 0 ? 9000 : 700);
                    // Reaches up to 5000 samples past the signal, and every fourth read is moved
                    // back by 1000 so that some begin before the file does.
                    const auto position = random.nextInt (length + 5000) - (i % 4 == 0 ? 1000 : 0);
                    const auto bufferStart = random.nextInt (1500);
                    SampleBuffer floats (true, numChannels, bufferStart + numSamples), fixed (false, numChannels, bufferStart + numSamples);

                    // The cast gives both list entries the same type, which the braced list needs.
                    for (auto* reader : { streamed.get(), (juce::AudioFormatReader*) mapped.get() })
                    {
                        REQUIRE (reader->read (&floats.getFloatStorage(), bufferStart, numSamples, position, true, true));
                        numWrong += ! matches (floats, bufferStart, numSamples, expected, position);
                    }

                    // In front of the section lie real samples of the file, not silence. A
                    // position of -500 would be compared with file sample 277, so the comparison
                    // doesn't fit here.
                    if (position < 0)
                        continue;

                    for (auto* buffer : { &floats, &fixed })
                    {
                        // The float buffer still holds what the mapped reader gave, so without
                        // this a section that writes nothing could leave old samples to be
                        // compared.
                        buffer->clear();
                        section.readIntoBuffer (*buffer, bufferStart, numSamples, position);
                        // Positions count from the start of the section, while the expected
                        // samples count from the start of the file.
                        numWrong += ! matches (*buffer, bufferStart, numSamples, expected, position + sectionStart);
                    }
                }

                CHECK (numWrong == 0);
            }
}

TEST_CASE ("A mono file fills both channels, a stereo file the channels that are asked for")
{
    const auto mono = test::makeSignal (1, 5000), stereo = test::makeSignal (2, 5000);
    EncoderOptions options;
    options.normalisation = EncoderOptions::Normalisation::perChunk;

    for (const auto& signal : { mono, stereo })
    {
        const auto data = test::encode (signal, options);
        const auto expected = getExpected (signal, options);
        OrvaLosslessAudioFormatReader reader (new juce::MemoryInputStream (data, false));

        for (const auto isFloat : { true, false })
            for (const auto numChannels : { 1, 2 })
            {
                // A one-channel buffer gets the left channel of a stereo file, and a two-channel
                // buffer gets a mono file twice.
                SampleBuffer buffer (isFloat, numChannels, 5000);
                reader.getDecoder().decode (buffer, 0, 0, 5000);
                CHECK (matches (buffer, 0, 5000, expected, 0));
            }

        // JUCE asks for one channel with a null pointer for the other.
        SampleBuffer left (true, 1, 5000), right (true, 1, 5000);
        // The reader delivers floats through int pointers, as JUCE does for floating-point
        // formats.
        int* onlyLeft[] { reinterpret_cast<int*> (left.getFloatSamples (0)), nullptr };
        int* onlyRight[] { nullptr, reinterpret_cast<int*> (right.getFloatSamples (0)) };
        CHECK (reader.readSamples (onlyLeft, 2, 0, 0, 5000));
        CHECK (matches (left, 0, 5000, expected, 0));

        if (signal.getNumChannels() == 2)
        {
            CHECK (reader.readSamples (onlyRight, 2, 0, 0, 5000));
            // The buffer has just one channel, which matches compares with the first expected one,
            // so the right channel is passed on its own.
            CHECK (matches (right, 0, 5000, { expected[1] }, 0));
        }
    }
}

TEST_CASE ("A partly mapped file gives the samples that it maps, and refuses others")
{
    const auto file = orva::test::testHome().getChildFile ("sample.olac");
    const auto signal = test::makeSignal (2, 6 * 4096);
    OrvaLosslessAudioFormat format;

    for (const auto compress : { true, false })
    {
        EncoderOptions options;
        options.compress = compress;
        const auto data = test::encode (signal, options);
        REQUIRE (file.replaceWithData (data.getData(), data.getSize()));

        std::unique_ptr<juce::MemoryMappedAudioFormatReader> reader (format.createMemoryMappedReader (file));
        juce::AudioBuffer<float> buffer (2, 5000);
        // Nothing is mapped yet, so there is nothing to read from.
        CHECK_FALSE (reader->read (&buffer, 0, 100, 0, true, true));

        REQUIRE (reader->mapSectionOfFile ({ 9000, 14000 }));
        // The mapped part may be larger than asked for, as it has to take in whole blocks when the
        // file is compressed.
        CHECK (reader->getMappedSection().contains (juce::Range<juce::int64> (9000, 14000)));
        REQUIRE (reader->read (&buffer, 0, 5000, 9000, true, true));
        // Sample 0 lies in the first block, while 9000 to 14000 lie in the third and fourth, so
        // the read must fail rather than reach outside the mapping.
        CHECK_FALSE (reader->read (&buffer, 0, 100, 0, true, true));

        for (int i = 0; i < 5000; i += 99)
            CHECK (buffer.getSample (1, i) == doctest::Approx (signal.getSample (1, 9000 + i)).epsilon (0.0001));

        // Beyond the end of the file lies silence.
        REQUIRE (reader->mapEntireFile());
        // Takes the last sample of the file and the one after it.
        REQUIRE (reader->read (&buffer, 0, 2, 6 * 4096 - 1, true, true));
        CHECK (buffer.getSample (1, 0) == doctest::Approx (signal.getSample (1, 6 * 4096 - 1)).epsilon (0.0001));
        CHECK (buffer.getSample (1, 1) == 0.0f);
    }
}

TEST_CASE ("Streaming from a mapped file takes no memory and no lock")
{
    const auto file = orva::test::testHome().getChildFile ("sample.ch1");
    EncoderOptions options;
    options.normalisation = EncoderOptions::Normalisation::perChunk;
    const auto data = test::encode (test::makeSignal (2, 60000), options);
    REQUIRE (file.replaceWithData (data.getData(), data.getSize()));

    // The format object is a temporary that is gone after this line, and the reader has to work
    // without it.
    const std::unique_ptr<juce::MemoryMappedAudioFormatReader> mapped (OrvaLosslessAudioFormat().createMemoryMappedReader (file));
    REQUIRE (mapped->mapEntireFile());
    const OlacSubSectionReader section (dynamic_cast<OlacMemoryMappedAudioFormatReader&> (*mapped), 100, 50000);
    // All memory is taken before the guard begins, so that only the reads are watched.
    SampleBuffer buffer (false, 2, 12000);

    orva::test::RealtimeGuard guard ("decoding");

    // The section has 50000 samples, so the reads from 40000 on run past its end, and the last two
    // lie wholly beyond it. Those paths are under the guard as well.
    for (int position = 0; position < 60000; position += 5000)
        section.readIntoBuffer (buffer, 0, 12000, position);
}

TEST_CASE ("A file that is overwritten while it is read gives what it holds now, and silence")
{
    const auto file = orva::test::testHome().getChildFile ("sample.ch1");
    const auto data = test::encode (test::makeSignal (1, 60000));
    REQUIRE (file.replaceWithData (data.getData(), data.getSize()));

    const std::unique_ptr<juce::MemoryMappedAudioFormatReader> reader (OrvaLosslessAudioFormat().createMemoryMappedReader (file));
    REQUIRE (reader->mapEntireFile());

    // As a file manager does: the old file is emptied, and then filled again.
    juce::FileOutputStream output (file);
    // JUCE opens an existing file for writing at its end, and truncate cuts at the current
    // position, so the file is only emptied after going back to 0.
    REQUIRE (output.setPosition (0));
    REQUIRE (output.truncate().wasOk());

    juce::AudioBuffer<float> buffer (1, 60000);
    // The mapping is older than the truncation, and on POSIX systems touching a mapped page past
    // the end of a file raises SIGBUS. The result isn't checked, only the samples are. A new
    // AudioBuffer isn't cleared, so the zeros have to come from the read.
    reader->read (&buffer, 0, 60000, 0, true, false);
    CHECK (buffer.getMagnitude (0, 60000) == 0.0f);

    output.write (data.getData(), data.getSize());
    // The stream buffers what is written, so the data must reach the file before it is read
    // through the mapping.
    output.flush();
    // The same reader with the same mapping must find the new contents without being mapped again.
    reader->read (&buffer, 0, 60000, 0, true, false);
    CHECK (buffer.getMagnitude (0, 60000) > 0.1f);
}
