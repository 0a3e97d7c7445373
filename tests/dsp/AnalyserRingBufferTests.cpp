/*
 * Checks the contents of a ring buffer after writes shorter and longer than itself, and then its
 * behaviour while one thread writes and another resizes and reads. Reading gives the samples in
 * order of time, with zeros where nothing has been written yet.
 */
#include "dsp/AnalyserRingBuffer.h"

#include <doctest/doctest.h>
#include <thread>

using namespace orva;

TEST_CASE ("an analyser's ring buffer holds the latest samples, oldest first")
{
    AnalyserRingBuffer ring;
    juce::AudioBuffer<float> content;
    const float counting[] { 1.0f, 2.0f, 3.0f, 4.0f, 5.0f, 6.0f, 7.0f };
    const auto read = [&]
    {
        REQUIRE (ring.read (content));
        return std::vector<float> (content.getReadPointer (1), content.getReadPointer (1) + content.getNumSamples());
    };

    // Without a size there is nothing to keep: the write is dropped, and reading still succeeds
    // with no samples.
    ring.write (counting, counting, 7);
    CHECK (read().empty());

    ring.setSize (4);
    ring.write (counting, counting, 3);
    CHECK (read() == std::vector<float> { 0.0f, 1.0f, 2.0f, 3.0f });
    // Two new samples push out the two oldest: 0 1 2 3 becomes 2 3 1 2.
    ring.write (counting, counting, 2);
    CHECK (read() == std::vector<float> { 2.0f, 3.0f, 1.0f, 2.0f });
    ring.write (counting, counting, 7);
    CHECK (read() == std::vector<float> { 4.0f, 5.0f, 6.0f, 7.0f });

    ring.clear();
    ring.write (counting, counting, 1);
    CHECK (read() == std::vector<float> { 0.0f, 0.0f, 0.0f, 1.0f });

    // A new size also empties the buffer, or the 1 just written would still show.
    ring.setSize (2);
    CHECK (read() == std::vector<float> { 0.0f, 0.0f });
}

TEST_CASE ("an analyser's ring buffer changes its size while it is written and read")
{
    AnalyserRingBuffer ring;
    std::atomic<bool> finished { false };
    const std::vector<float> ones (100, 1.0f);

    std::thread writer ([&]
    {
        while (! finished)
            ring.write (ones.data(), ones.data(), 100);
    });

    juce::AudioBuffer<float> content;

    for (int i = 0; i < 2000; ++i)
    {
        // Sizes run from 0 to 49, so the empty buffer comes up again and again.
        ring.setSize (i % 50);

        // A read may fail here, and is then skipped. What it does deliver can only be ones or
        // zeros, so a larger value would be foreign memory.
        if (ring.read (content))
            CHECK (content.getMagnitude (0, content.getNumSamples()) <= 1.0f);
    }

    // Must come before join(), as the writer loops until it sees this.
    finished = true;
    writer.join();
}
