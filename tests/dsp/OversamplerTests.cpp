/*
 * Compares the oversampler with JUCE's polyphase IIR half-band oversampling, for one to four
 * doublings. Two voices take turns block by block: JUCE needs an object for each, while ours is
 * shared and gets each voice's state passed in. The comparison is made after going up and again
 * after coming down, on the second channel.
 */
#include "dsp/Oversampler.h"

#include <doctest/doctest.h>

using namespace orva;

TEST_CASE ("Oversampler: JUCE's filters, with a state for each voice")
{
    for (int numDoublings = 1; numDoublings <= 4; ++numDoublings)
    {
        constexpr int numChannels = 2, blockSize = 64;
        using Oversampling = juce::dsp::Oversampling<float>;

        Oversampler ours (numDoublings);
        ours.prepare (numChannels, blockSize);
        Oversampling first (numChannels, static_cast<size_t> (numDoublings), Oversampling::filterHalfBandPolyphaseIIR, false);
        Oversampling second (numChannels, static_cast<size_t> (numDoublings), Oversampling::filterHalfBandPolyphaseIIR, false);

        // Zeros are the state of a voice that hasn't sounded yet. Each voice must keep its own
        // vector from block to block, or its filters would go on from the other's sound.
        std::vector<std::vector<float>> states (2, std::vector<float> (ours.getStateSize()));
        std::array<Oversampling*, 2> theirs { &first, &second };
        juce::Random random (1);

        for (auto* reference : theirs)
            reference->initProcessing (blockSize);

        for (int block = 0; block < 8; ++block)
            for (size_t voice = 0; voice < 2; ++voice)
            {
                juce::AudioBuffer<float> sound (numChannels, blockSize);

                for (int i = 0; i < numChannels * blockSize; ++i)
                    sound.setSample (i % numChannels, i / numChannels, random.nextFloat() - 0.5f);

                // A copy, because both sides write their result back over their input.
                auto expected = sound;
                juce::dsp::AudioBlock<float> expectedBlock (expected);
                auto longer = theirs[voice]->processSamplesUp (expectedBlock);
                auto* const* channels = ours.processUp (sound.getArrayOfReadPointers(), numChannels, blockSize, states[voice].data());

                // Each doubling doubles the length: 64 samples become 128 for one and 1024 for
                // four.
                for (int i = 0; i < blockSize << numDoublings; ++i)
                {
                    REQUIRE (channels[1][i] == doctest::Approx (longer.getSample (1, i)).epsilon (1.0e-5));
                    // The longer signal is changed in place on both sides, so the way down must
                    // read what the caller left there, not a copy made on the way up.
                    channels[1][i] *= 0.5f;
                    longer.getChannelPointer (1)[i] *= 0.5f;
                }

                theirs[voice]->processSamplesDown (expectedBlock);
                ours.processDown (sound.getArrayOfWritePointers(), numChannels, blockSize, states[voice].data());

                for (int i = 0; i < blockSize; ++i)
                    REQUIRE (sound.getSample (1, i) == doctest::Approx (expected.getSample (1, i)).epsilon (1.0e-5));
            }
    }
}
