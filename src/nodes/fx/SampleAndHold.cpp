/*
 * Holds one sample per channel and writes it over the following ones, with a count of its own for
 * each voice. The count lives in the voice, so a hold goes on across the border between blocks. A
 * new factor counts from the next capture, while reset makes the next sample a capture.
 */
#include "nodes/fx/SampleAndHold.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/fx/FxNodes.h"

namespace scriptnode::fx
{

template <int NV>
void sampleandhold_impl<NV>::createParameters (ParameterList& list)
{
    list.add ({ "Counter", { 1.0, 64.0, 1.0 }, 0.0, [this] (double v) { setFactor (v); } });
}

template <int NV>
void sampleandhold_impl<NV>::setFactor (double value)
{
    // The limit lifts the initial 0.0 to 1.
    for (auto& voice : voices.getChanged())
        voice.factor = juce::roundToInt (juce::jlimit (1.0, 44100.0, value));
}

template <int NV>
void sampleandhold_impl<NV>::reset() noexcept
{
    for (auto& voice : voices.getChanged())
    {
        voice.numLeft = 0;
        voice.held.fill (0.0f);
    }
}

template <int NV>
void sampleandhold_impl<NV>::process (ProcessData& block) noexcept
{
    auto& voice = voices.get();

    for (int i = 0; i < block.size;)
    {
        if (voice.numLeft == 0)
        {
            // With a factor of 3 and a hostFactor of 2 this gives (3 + 1) * 2 = 8 samples, the
            // captured one included.
            voice.numLeft = (voice.factor + 1) * hostFactor;
            std::transform (block.data, block.data + block.numChannels, voice.held.begin(), [i] (const float* channel) { return channel[i]; });
        }

        const auto num = juce::jmin (voice.numLeft, block.size - i);

        for (int c = 0; c < block.numChannels; ++c)
            std::fill_n (block.data[c] + i, num, voice.held[static_cast<size_t> (c)]);

        voice.numLeft -= num;
        i += num;
    }
}

template class sampleandhold_impl<1>;
template class sampleandhold_impl<numPolyVoices>;

NodeForms getSampleAndHold()    { return makeForms<sampleandhold_impl<1>, sampleandhold_impl<numPolyVoices>>(); }

} // namespace scriptnode::fx
