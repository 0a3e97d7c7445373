#include "codec/OrvaLosslessAudioFormat.h"
#include "codec/OrvaLosslessAudioFormatReader.h"
#include "tests/codec/TestFiles.h"

#include <doctest/doctest.h>

using namespace olac;

/** The bytes of a file's blocks, without the random check words. */
static std::vector<uint8_t> getBlockData (const juce::MemoryBlock& file, int numBlocks, int firstByte, int numBytes)
{
    const auto* data = static_cast<const uint8_t*> (file.getData()) + 11 + 4 * numBlocks;
    std::vector<uint8_t> result (data + firstByte, data + firstByte + numBytes);
    return result;
}

static juce::AudioBuffer<float> makeBuffer (std::vector<float> samples, int length)
{
    juce::AudioBuffer<float> buffer (1, length);
    buffer.clear();
    buffer.copyFrom (0, 0, samples.data(), (int) samples.size());
    return buffer;
}

TEST_CASE ("A file has the stated bytes")
{
    using Bytes = std::vector<uint8_t>;

    SUBCASE ("in its header")
    {
        struct Case { double sampleRate; int numChannels; uint8_t formatByte; };

        for (const auto& c : { Case { 44100.0, 1, 0x05 }, Case { 48000.0, 2, 0x49 }, Case { 88200.0, 1, 0x85 }, Case { 96000.0, 2, 0xc9 }, Case { 22050.0, 1, 0x05 } })
        {
            juce::AudioBuffer<float> silence (c.numChannels, 5000);
            silence.clear();
            const auto file = test::encode (silence, {}, 5000, c.sampleRate);
            juce::MemoryInputStream input (file, false);

            CHECK (input.readByte() == 3);
            CHECK (isValidCheckWord ((uint32_t) input.readInt()));
            CHECK (input.readByte() == 0);
            CHECK ((uint8_t) input.readByte() == c.formatByte);
            CHECK (input.readInt() == 2);
            CHECK (input.readInt() == 0);
            CHECK (input.readInt() == 20 * c.numChannels);
        }
    }

    SUBCASE ("for silence")
    {
        const auto file = test::encode (makeBuffer ({}, 4096));
        CHECK (file.getSize() == 11 + 4 + 20);
        CHECK (getBlockData (file, 1, 0, 4) == Bytes { 0, 0, 0, 0 });
        CHECK (getBlockData (file, 1, 8, 12) == Bytes { 0x20, 0, 4, 0x20, 0, 4, 0x20, 0, 4, 0x20, 0, 4 });
    }

    SUBCASE ("for noise, which isn't worth packing")
    {
        const auto file = test::encode (test::makeNoise (4096));
        CHECK (file.getSize() == 11 + 4 + 8 + 3 + 8192);
        CHECK (getBlockData (file, 1, 8, 3) == Bytes { 0x30, 0x00, 0x10 });
    }

    SUBCASE ("for a last block, which silence fills up")
    {
        const auto file = test::encode (makeBuffer ({ 3 / 32767.0f, -1 / 32767.0f }, 2));
        CHECK (getBlockData (file, 1, 8, 7) == Bytes { 0x24, 2, 0, 0x93, 0x20, 0xfe, 0x0f });
        CHECK (file.getSize() == 11 + 4 + 8 + 7);
    }

    SUBCASE ("uncompressed")
    {
        juce::AudioBuffer<float> signal (2, 2);
        signal.setSample (0, 0, 0.5f);
        signal.setSample (0, 1, -2.0f);
        signal.setSample (1, 0, 1.0f);
        signal.setSample (1, 1, 0.0f);
        EncoderOptions options;
        options.compress = false;
        const auto file = test::encode (signal, options);
        const auto* bytes = static_cast<const uint8_t*> (file.getData());
        CHECK (Bytes (bytes, bytes + file.getSize()) == Bytes { 0, 0x00, 0x40, 0xff, 0x7f, 0x00, 0x80, 0x00, 0x00 });
    }
}

TEST_CASE ("Samples out of range are limited, and what isn't a number is silent")
{
    const auto file = test::encode (makeBuffer ({ 1.5f, -2.0f, std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity() }, 4));
    OrvaLosslessAudioFormatReader reader (new juce::MemoryInputStream (file, false));
    SampleBuffer buffer (false, 1, 4);
    reader.getDecoder().decode (buffer, 0, 0, 4);

    for (int i = 0; i < 4; ++i)
        CHECK (buffer.getFixedSamples (0)[i] == std::array { 32767, -32767, 0, 32767 }[(size_t) i]);
}

TEST_CASE ("A missing channel is silent")
{
    const auto signal = test::makeSignal (1, 5000);
    juce::MemoryBlock file;

    {
        OrvaLosslessAudioFormatWriter writer (new juce::MemoryOutputStream (file, false), 44100.0, 2);
        const int* channels[] { reinterpret_cast<const int*> (signal.getReadPointer (0)), nullptr };
        REQUIRE (writer.write (channels, 5000));
    }

    OrvaLosslessAudioFormatReader reader (new juce::MemoryInputStream (file, false));
    juce::AudioBuffer<float> buffer (2, 5000);
    REQUIRE (reader.read (&buffer, 0, 5000, 0, true, true));
    CHECK (buffer.getMagnitude (0, 0, 5000) > 0.0f);
    CHECK (buffer.getMagnitude (1, 0, 5000) == 0.0f);
}

TEST_CASE ("A writer reports what it can't write, and takes nothing after the end")
{
    /** A disk that is full after some bytes */
    struct FullDisk : public juce::MemoryOutputStream
    {
        explicit FullDisk (size_t numBytes) : room (numBytes) {}
        bool write (const void* data, size_t numBytes) override  { return getDataSize() + numBytes <= room && MemoryOutputStream::write (data, numBytes); }
        size_t room;
    };

    const auto signal = test::makeSignal (1, 9000);

    for (const size_t room : { 0, 12, 500, 1000000 })
    {
        OrvaLosslessAudioFormatWriter writer (new FullDisk (room), 44100.0, 1);
        CHECK (writer.writeFromAudioSampleBuffer (signal, 0, 9000));
        CHECK (writer.flush() == (room == 1000000));
        CHECK (writer.flush() == (room == 1000000));
        CHECK_FALSE (writer.writeFromAudioSampleBuffer (signal, 0, 9000));
    }

    // A file's last bytes wait in the stream, so they fail later than the others.
    OrvaLosslessAudioFormatWriter writer (new juce::FileOutputStream (juce::File ("/dev/full")), 44100.0, 1);
    CHECK (writer.writeFromAudioSampleBuffer (signal, 0, 100));
    CHECK_FALSE (writer.flush());
}

TEST_CASE ("The format claims its own files and no others")
{
    OrvaLosslessAudioFormat format;

    for (const auto* name : { "a.olac", "a.ch1", "a.ch12" })
        CHECK (format.canHandleFile (juce::File ("/x").getChildFile (name)));

    for (const auto* name : { "a.wav", "a.OLAC", "ch1" })
        CHECK_FALSE (format.canHandleFile (juce::File ("/x").getChildFile (name)));

    juce::MemoryOutputStream output;
    CHECK (format.createWriterFor (&output, 44100.0, 6u, 16, {}, 0) == nullptr);
}
