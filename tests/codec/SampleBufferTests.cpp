/*
 * Checks how SampleBuffer keeps 16-bit samples together with the ranges that say by how many bits
 * they are scaled up. makeFixed sets up samples and ranges, the tests convert, cut, copy or ramp
 * them, and getFixed and describeShifts turn the outcome into something to compare. Samples and
 * ranges have to change together, since neither gives the right level alone. The last tests deal
 * with borrowed memory and with a failed allocation.
 */
#include "codec/SampleBuffer.h"

#include <doctest/doctest.h>

using olac::NormalisedRange;
using olac::SampleBuffer;

/** The scaling of each sample, as "left right" digits, which doesn't depend on how the ranges are cut up. */
static juce::String describeShifts (const SampleBuffer& buffer)
{
    juce::StringArray shifts;

    for (int i = 0; i < buffer.getNumSamples(); ++i)
    {
        int left = 0, right = 0;

        for (const auto& range : buffer.normalisedRanges)
            if (i >= range.start && i < range.end)
            {
                // Shifts are added up, so ranges that wrongly overlap show up as a larger digit
                // instead of hiding each other.
                left += range.leftShift;
                right += range.rightShift;
            }

        shifts.add (juce::String (left) + juce::String (right));
    }

    return shifts.joinIntoString (" ");
}

static SampleBuffer makeFixed (std::vector<std::vector<int16_t>> channels, std::vector<NormalisedRange> ranges = {})
{
    // The first channel sets the length, so there must be at least one channel and none may be
    // longer than the first.
    SampleBuffer buffer (false, (int) channels.size(), (int) channels[0].size());

    for (size_t i = 0; i < channels.size(); ++i)
        std::copy (channels[i].begin(), channels[i].end(), buffer.getFixedSamples ((int) i));

    // A range lists left shift, right shift, start and end, and the end is not part of it.
    for (const auto& range : ranges)
        buffer.normalisedRanges.add (range);

    return buffer;
}

static std::vector<int16_t> getFixed (const SampleBuffer& buffer, int channel)
{
    return { buffer.getFixedSamples (channel), buffer.getFixedSamples (channel) + buffer.getNumSamples() };
}

TEST_CASE ("16-bit samples turn into floats with their scaling taken out")
{
    const auto full = 32767.0f;
    float left[4], right[4];
    float* const dest[] { left, right };

    SUBCASE ("each channel by its own shift")
    {
        auto buffer = makeFixed ({ { 32767, 100, 100, -32767 }, { 32767, 100, 100, 8 } }, { { 2, 0, 1, 3 }, { 0, 3, 3, 4 } });
        // Converts 3 samples from sample 1 on and writes them from index 0 of the outputs. Left
        // sample 1 has a shift of 2, so 100 becomes 25, and right sample 3 has a shift of 3, so 8
        // becomes 1.
        buffer.convertToFloatWithNormalisation (dest, 2, 1, 3);
        CHECK (left[0] == doctest::Approx (25 / full));
        CHECK (left[1] == doctest::Approx (25 / full));
        CHECK (left[2] == doctest::Approx (-1.0f));
        CHECK (right[0] == doctest::Approx (100 / full));
        CHECK (right[2] == doctest::Approx (1 / full));
    }

    SUBCASE ("one channel feeds both outputs, with its own shift")
    {
        for (const auto isSingle : { false, true })
        {
            // The right shift of 0 must not be used: the right output is fed by the left channel
            // and takes its shift of 2, so 400 becomes 100 on both sides.
            auto buffer = makeFixed ({ { 400, 400 } }, { { 2, 0, 0, 1 } });
            buffer.singleChannelData = isSingle;
            buffer.convertToFloatWithNormalisation (dest, 2, 0, 2);
            CHECK (left[0] == doctest::Approx (100 / full));
            CHECK (left[1] == doctest::Approx (400 / full));
            CHECK (right[0] == left[0]);
            CHECK (right[1] == left[1]);
        }
    }

    SUBCASE ("factors do the same where the scaling stays")
    {
        const auto buffer = makeFixed ({ { 7, 400, 400, 400, 5 }, { 7, 800, 800, 800, 5 } }, { { 2, 3, 1, 4 } });
        buffer.convertToFloatWithNormalisation (dest, 2, 1, 3);
        // The factors contain both the scaling and the step from 16 bits to float: 1 / (4 * 32767)
        // on the left and 1 / (8 * 32767) on the right. They hold up to end, here 4, where the
        // caller has to ask again.
        const auto factors = buffer.findFactors (1);
        CHECK (400.0f * factors.left == left[0]);
        CHECK (800.0f * factors.right == right[0]);
        CHECK (factors.end == 4);

        // Outside the range the factor is plain. It holds until the next range starts at 1, or
        // until the buffer ends at 5.
        for (const auto& [sample, end] : { std::pair (0, 1), { 4, 5 } })
        {
            CHECK (buffer.findFactors (sample).left == 1.0f / full);
            CHECK (buffer.findFactors (sample).end == end);
        }
    }

    SUBCASE ("flattening keeps the values at 16 bits")
    {
        // Inside the range the samples are shifted down, so 401 turns into 100 and loses its
        // lowest bits. The last two samples lie outside and stay.
        auto buffer = makeFixed ({ { 400, 401, 32767, -400 } }, { { 2, 0, 0, 2 } });
        buffer.flattenNormalisation();
        CHECK (buffer.normalisedRanges.isEmpty());
        CHECK (getFixed (buffer, 0) == std::vector<int16_t> { 100, 100, 32767, -400 });
    }
}

TEST_CASE ("Removing a scaled range cuts, splits or drops what it touches")
{
    struct Case { int start, end; const char* left; };

    // The ranges cover samples 0 to 5 on the left and 6 to 7 on the right. Removing 2 to 4 splits
    // the first one, and 4 to 7 shortens both. An empty span such as 3 to 3 removes all scaling.
    for (const auto& c : { Case { 2, 4, "20 20 00 00 20 20 03 03" }, Case { 0, 2, "00 00 20 20 20 20 03 03" },
                           Case { 4, 7, "20 20 20 20 00 00 00 03" }, Case { 0, 8, "00 00 00 00 00 00 00 00" },
                           Case { 3, 3, "00 00 00 00 00 00 00 00" } })
    {
        auto buffer = makeFixed ({ std::vector<int16_t> (8), std::vector<int16_t> (8) }, { { 2, 0, 0, 6 }, { 0, 3, 6, 8 } });
        buffer.removeNormalisedRange (c.start, c.end);
        CHECK (describeShifts (buffer) == c.left);
    }
}

TEST_CASE ("Copies carry their scaling along")
{
    const auto stereo = makeFixed ({ { 1, 2, 3, 4 }, { 5, 6, 7, 8 } }, { { 1, 2, 0, 2 }, { 3, 3, 3, 4 } });

    SUBCASE ("into a buffer that is scaled itself")
    {
        auto dest = makeFixed ({ std::vector<int16_t> (6), std::vector<int16_t> (6) }, { { 4, 4, 0, 6 } });
        // Source samples 1 to 3 land on 2 to 4 and bring their shifts 12, 00 and 33. The unscaled
        // one in the middle must also clear the 44 that was there, or it would come out too quiet.
        // Samples 0, 1 and 5 keep their own.
        SampleBuffer::copy (dest, stereo, 2, 1, 3);
        CHECK (getFixed (dest, 0) == std::vector<int16_t> { 0, 0, 2, 3, 4, 0 });
        CHECK (getFixed (dest, 1) == std::vector<int16_t> { 0, 0, 6, 7, 8, 0 });
        CHECK (describeShifts (dest) == "44 44 12 00 33 44");
    }

    SUBCASE ("and one channel's scaling to both channels")
    {
        // Only the left shift is set, and it has to arrive on both sides because the samples do.
        const auto mono = makeFixed ({ { 1, 2 } }, { { 5, 0, 0, 1 } });
        auto dest = makeFixed ({ { 0, 0 }, { 0, 0 } });
        SampleBuffer::copy (dest, mono, 0, 0, 2);
        CHECK (getFixed (dest, 1) == std::vector<int16_t> { 1, 2 });
        CHECK (describeShifts (dest) == "55 00");
    }

    SUBCASE ("but not between storage modes")
    {
        SampleBuffer floats (true, 1, 4);
        floats.clear();
        // Copying between float and 16-bit storage does nothing, in either direction, so the
        // destination keeps its 0 or its 9.
        SampleBuffer::copy (floats, stereo, 0, 0, 4);
        CHECK (floats.getFloatSamples (0)[0] == 0.0f);

        auto dest = makeFixed ({ { 9 } });
        SampleBuffer::copy (dest, floats, 0, 0, 1);
        CHECK (getFixed (dest, 0) == std::vector<int16_t> { 9 });
    }
}

TEST_CASE ("A 16-bit ramp reaches its end on the last sample, a float ramp one later")
{
    auto fixed = makeFixed ({ { 1000, 1000, 1000, 1000, 1000 } });
    // The gain moves in 4 steps over 5 samples, so the last one gets the full 1.0.
    fixed.applyGainRamp (0, 5, 0.0f, 1.0f);
    CHECK (getFixed (fixed, 0) == std::vector<int16_t> { 0, 250, 500, 750, 1000 });

    SampleBuffer floats (true, 1, 5);
    std::fill_n (floats.getFloatSamples (0), 5, 1.0f);
    // Here the gain moves by 1 / 5 for each sample and the last one gets 0.8. A ramp that follows
    // directly can start at 1.0 without repeating a value.
    floats.applyGainRamp (0, 5, 0.0f, 1.0f);

    for (int i = 0; i < 5; ++i)
        CHECK (floats.getFloatSamples (0)[i] == doctest::Approx (0.2 * i));
}

TEST_CASE ("A new size drops a second channel, old samples and borrowed memory")
{
    int16_t memory[] { 7, 7 };
    // Both channels point to the same memory, which the buffer uses without copying it.
    int16_t* const channels[] { memory, memory };
    SampleBuffer buffer (channels, 2, 2);
    CHECK (buffer.getFixedSamples (1, 1) == memory + 1);
    // An offset equal to the length is already outside and gives null.
    CHECK (buffer.getFixedSamples (0, 2) == nullptr);

    // The size in samples stays the same, but the buffer must still move to zeroed memory of its
    // own and leave the borrowed samples alone.
    buffer.setSize (1, 2);
    CHECK (getFixed (buffer, 0) == std::vector<int16_t> { 0, 0 });
    CHECK (buffer.getFixedSamples (1) == nullptr);
    CHECK (memory[0] == 7);
}

TEST_CASE ("A float buffer for which there isn't enough memory is empty, and can be used again")
{
    SampleBuffer buffer (true, 2, 100);
    // 65536 channels of 2^30 floats come to 2^48 bytes, which no allocation is expected to give.
    // The throw must not leave a size behind that has no memory to it.
    CHECK_THROWS_AS (buffer.setSize (1 << 16, 1 << 30), std::bad_alloc);
    CHECK_FALSE (buffer.hasSamples());

    buffer.setSize (2, 100);
    buffer.clear();
    CHECK (buffer.getFloatSamples (1, 99)[0] == 0.0f);
}
