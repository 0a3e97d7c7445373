/*
 * Builds small files byte by byte or with the test encoder, reads them through
 * OrvaLosslessAudioFormatReader and its decoder, and compares the samples. The first tests use
 * makeFile and decode to pin down what each kind of sub-block means and how scaling comes out. The
 * later ones cut, alter or flip bytes and pass the result to readAnywhere, which has no expected
 * samples but checks limits that must hold for whatever bytes come in. Most readers here get a
 * stream that doesn't copy its data, so the byte arrays have to outlive them.
 */
#include "codec/OrvaLosslessAudioFormatReader.h"
#include "tests/codec/TestFiles.h"
#include "tests/support/RandomTest.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>

using namespace olac;
using Bytes = std::vector<uint8_t>;

/** A file of one mono block with the given sub-blocks; a silent one fills it up. */
static juce::MemoryBlock makeFile (uint8_t version, const Bytes& shifts, const Bytes& subBlocks, int numSamples)
{
    juce::MemoryOutputStream file;

    const auto write = [&] (const Bytes& bytes) { file.write (bytes.data(), bytes.size()); };
    write ({ version, 0x34, 0x12, 0xa8, 0x03, 0, 0x04, 1, 0, 0, 0, 0, 0, 0, 0 });
    // Version 3 has one shift byte for each 1024 samples of the block, so four here. Version 2 has
    // none, and callers pass an empty list.
    write (shifts);
    // The block begins with the same four bytes that follow the version in the file header.
    write ({ 0x34, 0x12, 0xa8, 0x03 });
    write (subBlocks);
    // The count is stored low byte first. With 2 samples before it, 4094 is left, which is 0x0ffe
    // and is written as 0xfe, 0x0f. Sub-blocks that already fill the block make this a silent one
    // of 0 samples.
    write ({ 0x20, (uint8_t) (4096 - numSamples), (uint8_t) ((4096 - numSamples) >> 8) });
    return file.getMemoryBlock();
}

static std::vector<int16_t> decode (const juce::MemoryBlock& file, int numSamples)
{
    OrvaLosslessAudioFormatReader reader (new juce::MemoryInputStream (file, false));
    // The length comes from whole blocks, so it is 4096 however few samples the caller asks for.
    REQUIRE (reader.lengthInSamples == 4096);
    SampleBuffer buffer (false, 1, numSamples);
    reader.getDecoder().decode (buffer, 0, 0, numSamples);
    // The two pointers pick the range constructor of the vector, which copies the samples before
    // the buffer goes away.
    return { buffer.getFixedSamples (0), buffer.getFixedSamples (0) + numSamples };
}

TEST_CASE ("Every kind of sub-block is understood")
{
    // The sub-blocks leave out the silent filler, and samples holds what they alone decode to. Its
    // size therefore also tells makeFile how much silence to add.
    struct Case { const char* name; Bytes subBlocks; std::vector<int16_t> samples; };

    // The 16-bit values are stored low byte first, so 0xff, 0x7f is 32767. The later cases refer
    // back to these three samples.
    const Bytes reference { 0x30, 3, 0, 10, 0, 20, 0, 0xff, 0x7f };     // 10, 20, 32767
    const auto afterReference = [&] (Bytes more) { more.insert (more.begin(), reference.begin(), reference.end()); return more; };

    // Relative samples add a signed byte to the reference: 10 + 1, 20 - 1, and 32767 + 1, which
    // wraps to -32768. A second relative or repeated sub-block starts at the first reference
    // sample again, hence 11 twice, and without a reference the bytes count from 0. Interpolation
    // draws lines through 0, 100 and -100, in four steps and then in three. Residuals are
    // subtracted from those lines: 25 - 1 is 24, and 33 - (-1) is 34.
    for (const auto& c : { Case { "direct", { 0x28, 2, 0, 5, 0xfb }, { 5, -5 } },
                           Case { "relative", afterReference ({ 0x08, 3, 0, 1, 0xff, 1 }), { 10, 20, 32767, 11, 19, -32768 } },
                           Case { "repeated", afterReference ({ 0x20, 1, 0, 0x00, 2, 0 }), { 10, 20, 32767, 0, 10, 20 } },
                           Case { "relative twice", afterReference ({ 0x08, 1, 0, 1, 0x08, 1, 0, 1 }), { 10, 20, 32767, 11, 11 } },
                           Case { "relative to nothing", { 0x08, 2, 0, 7, 8 }, { 7, 8 } },
                           Case { "interpolated", { 0xc8, 3, 0, 0, 100, 0x9c }, { 0, 25, 50, 75, 100, 33, -33, -100 } },
                           Case { "interpolated with residuals", { 0xc8, 3, 8, 0, 100, 0x9c, 1, 2, 3, 0xff, 0xfe }, { 0, 24, 48, 72, 100, 34, -31, -100 } } })
        for (const auto version : { 2, 3 })
        {
            CAPTURE (c.name);
            const auto numSamples = (int) c.samples.size();
            // Both versions must decode to the same samples, as four shifts of 0 leave everything
            // unscaled.
            CHECK (decode (makeFile ((uint8_t) version, Bytes (version == 3 ? 4 : 0), c.subBlocks, numSamples), numSamples) == c.samples);
        }
}

TEST_CASE ("Scaled chunks come out scaled back as floats, and described as ranges at 16 bits")
{
    Bytes subBlocks;

    // Each round fills one chunk of 1024 samples: two of 32767, then 0x03fe, which is 1022, silent
    // ones. That way every shift applies to a known full-scale value.
    for (int i = 0; i < 4; ++i)
        subBlocks.insert (subBlocks.end(), { 0x30, 2, 0, 0xff, 0x7f, 0xff, 0x7f, 0x20, 0xfe, 0x03 });

    // The shifts belong to the chunks in order, so samples from 1024 on are scaled by 2 bits and
    // those from 3072 on by 8.
    const auto file = makeFile (3, { 0, 2, 0, 8 }, subBlocks, 4096);
    OrvaLosslessAudioFormatReader reader (new juce::MemoryInputStream (file, false));
    SampleBuffer floats (true, 1, 4096), fixed (false, 1, 4096);
    reader.getDecoder().decode (floats, 0, 0, 4096);
    reader.getDecoder().decode (fixed, 0, 0, 4096);

    CHECK (floats.getFloatSamples (0)[0] == 1.0f);
    // 32767 stands for 1.0, and a shift of 2 divides it by 4. The last chunk is divided by 256 in
    // the same way.
    CHECK (floats.getFloatSamples (0)[1024] == 0.25f);
    CHECK (floats.getFloatSamples (0)[2048] == 1.0f);
    CHECK (floats.getFloatSamples (0)[3073] == 1.0f / 256.0f);

    // At 16 bits the stored value stays as it is, and the scaling is only noted in
    // normalisedRanges. Chunks with a shift of 0 get no range, so two are left of the four.
    CHECK (fixed.getFixedSamples (0)[1024] == 32767);
    REQUIRE (fixed.normalisedRanges.size() == 2);
    CHECK (fixed.normalisedRanges.begin()[0].start == 1024);
    CHECK (fixed.normalisedRanges.begin()[0].end == 2048);
    CHECK ((int) fixed.normalisedRanges.begin()[0].leftShift == 2);
}

TEST_CASE ("The old uncompressed formats are read")
{
    struct Case { Bytes file; int numChannels, length; float last; };

    // The first byte tells mono (1) from stereo (0), and 16-bit samples follow directly. 0xc000 is
    // -16384, and divided by 32768 that is exactly -0.5, so these formats don't scale by 32767.
    // The odd byte 0xaa at the end is half a sample and doesn't count towards the length.
    for (const auto& c : { Case { { 1, 0x00, 0x40, 0x00, 0xc0, 0xaa }, 1, 2, -0.5f }, Case { { 0, 0x00, 0x20, 0x00, 0x40 }, 2, 1, 0.5f } })
    {
        OrvaLosslessAudioFormatReader reader (new juce::MemoryInputStream (c.file.data(), c.file.size(), false));
        REQUIRE ((int) reader.numChannels == c.numChannels);
        REQUIRE (reader.lengthInSamples == c.length);
        CHECK (reader.sampleRate == 44100.0);

        // One sample more than the file has, to see that the read succeeds and fills the rest with
        // silence.
        juce::AudioBuffer<float> buffer (c.numChannels, c.length + 1);
        REQUIRE (reader.read (&buffer, 0, c.length + 1, 0, true, true));
        CHECK (buffer.getSample (c.numChannels - 1, c.length - 1) == c.last);
        CHECK (buffer.getSample (c.numChannels - 1, c.length) == 0.0f);

        // A channel that the file doesn't have
        buffer.setSize (3, 1);
        // A value other than 0, so that the check fails if the reader leaves the extra channel
        // untouched.
        buffer.setSample (2, 0, 1.0f);
        reader.readSamples (reinterpret_cast<int* const*> (buffer.getArrayOfWritePointers()), 3, 0, 0, 1);
        CHECK (buffer.getSample (2, 0) == 0.0f);
    }
}

//==============================================================================
/** Reads some of whatever a file claims to hold. The copy ends where the file ends, so that the sanitizer sees every byte
    too much. */
static void readAnywhere (const Bytes& file, juce::Random& random)
{
    // Declared before the readers, because neither the stream nor the byte source is given a copy
    // of its own, and locals are destroyed in reverse order.
    const Bytes copy (file);
    auto* stream = new juce::MemoryInputStream (copy.data(), copy.size(), false);
    OrvaLosslessAudioFormatReader reader (stream);
    MemoryByteSource memory (copy.data(), { 0, (juce::int64) copy.size() });
    // Uses the header that the reader has parsed, but takes the blocks straight from memory, so
    // both ways of getting at the bytes are exercised.
    const BlockDecoder mapped (reader.getHeader(), memory);
    REQUIRE (reader.numChannels <= 2);

    for (const auto isFloat : { true, false })
    {
        SampleBuffer buffer (isFloat, 2, 1 + random.nextInt (9000));
        // nextDouble stays below 1, so the position lies inside the claimed length, or is 0 for an
        // empty file. The up to 9000 samples may still run past the end.
        const auto position = (juce::int64) (random.nextDouble() * (double) reader.lengthInSamples);

        for (const auto* decoder : { &reader.getDecoder(), &mapped })
            decoder->decode (buffer, 0, position, buffer.getNumSamples());

        if (isFloat)
        {
            // Whatever the bytes say, the decoded floats must stay within full scale, with a
            // little room for rounding.
            const auto range = buffer.getFloatStorage().findMinMax (0, 0, buffer.getNumSamples());
            REQUIRE (std::abs (range.getStart()) <= 1.0001f);
            REQUIRE (std::abs (range.getEnd()) <= 1.0001f);
        }

        for (const auto& normalised : buffer.normalisedRanges)
        {
            // Users of the ranges index samples with them, so they must stay inside the buffer
            // even if the shifts in the file are nonsense.
            REQUIRE (normalised.start >= 0);
            REQUIRE (normalised.end <= buffer.getNumSamples());
            REQUIRE (std::max (normalised.leftShift, normalised.rightShift) <= 8);
        }
    }
}

TEST_CASE ("Damaged files give silence or what is left of them")
{
    juce::Random random (orva::test::randomTestSeed());
    EncoderOptions options;
    options.normalisation = EncoderOptions::Normalisation::perChunk;
    const auto encoded = test::encode (test::makeSignal (2, 20000), options);
    const Bytes file (encoded.begin(), encoded.end());

    SUBCASE ("cut off")
    {
        // Tries each length below 100 bytes, including none at all, and then moves on in random
        // steps of 1 to 500 bytes.
        for (size_t length = 0; length < file.size(); length += length < 100 ? 1 : 1 + (size_t) random.nextInt (500))
            readAnywhere (Bytes (file.begin(), file.begin() + (std::ptrdiff_t) length), random);
    }

    SUBCASE ("with hostile headers")
    {
        for (const auto& header : { Bytes { 3, 0x34, 0x12, 0xa8, 0x03, 0, 0x04, 0xff, 0xff, 0xff, 0xff, 0, 0, 0, 0 },
                                    Bytes { 3, 0x34, 0x12, 0xa8, 0x03, 0, 0x04, 1, 0, 0, 0, 0xff, 0xff, 0xff, 0xff },
                                    Bytes { 3, 0x34, 0x12, 0xa8, 0x03, 0, 0x3c, 1, 0, 0, 0, 0, 0, 0, 0 },
                                    Bytes { 3, 0x34, 0x12, 0xa8, 0x03, 0, 0x00, 1, 0, 0, 0, 0, 0, 0, 0 },
                                    Bytes { 3, 0x00, 0x00, 0x00, 0x00, 0, 0x04, 1, 0, 0, 0, 0, 0, 0, 0 },
                                    Bytes { 3, 0x34, 0x12, 0xa9, 0x03, 0, 0x04, 1, 0, 0, 0, 0, 0, 0, 0 },
                                    Bytes { 'R', 'I', 'F', 'F', 0, 0, 0, 0, 'W', 'A', 'V', 'E' } })
        {
            readAnywhere (header, random);
            OrvaLosslessAudioFormatReader reader (new juce::MemoryInputStream (header.data(), header.size(), false));
            // None of these files has any block data behind its header, so a huge count in the
            // header mustn't turn into a huge length.
            CHECK (reader.lengthInSamples <= 4096);
        }
    }

    SUBCASE ("with flipped bits")
    {
        const auto end = juce::Time::getMillisecondCounterHiRes() + 1000.0 * (orva::test::isLongRun() ? orva::test::randomTestSeconds() : 0.5);

        while (juce::Time::getMillisecondCounterHiRes() < end)
        {
            auto damaged = file;

            // Mostly in the first blocks, where one flip leaves the rest readable
            for (int i = random.nextInt (20); i >= 0; --i)
                damaged[(size_t) random.nextInt (random.nextBool() ? 300 : (int) file.size())] ^= (uint8_t) (1 << random.nextInt (8));

            readAnywhere (damaged, random);
        }
    }
}

TEST_CASE ("A damaged block leaves the other blocks alone")
{
    const auto signal = test::makeSignal (2, 3 * 4096);
    auto encoded = test::encode (signal);
    // This stream keeps its own copy of the data, so the byte changed below doesn't reach the
    // intact reader.
    const OrvaLosslessAudioFormatReader intact (new juce::MemoryInputStream (encoded, true));
    const auto position = (size_t) intact.getHeader().getBlockPosition (1) + 8;
    encoded[position] = 0x3f;   // a packer of 31 bits

    OrvaLosslessAudioFormatReader reader (new juce::MemoryInputStream (encoded, false));
    SampleBuffer expected (true, 2, 3 * 4096), actual (true, 2, 3 * 4096);
    intact.getDecoder().decode (expected, 0, 0, 3 * 4096);
    reader.getDecoder().decode (actual, 0, 0, 3 * 4096);

    // Samples 4096 to 8191 belong to the damaged block and must be silent in both channels. The
    // rest must match exactly, as both sides come from the same decoder.
    for (int channel = 0; channel < 2; ++channel)
        for (int i = 0; i < 3 * 4096; ++i)
            REQUIRE (actual.getFloatSamples (channel)[i] == (i / 4096 == 1 ? 0.0f : expected.getFloatSamples (channel)[i]));
}
