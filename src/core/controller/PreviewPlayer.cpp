#include "core/controller/PreviewPlayer.h"

#include "base/data/FloatSanitizers.h"

namespace orva
{

void PreviewPlayer::play (const juce::AudioBuffer<float>& source, double speed)
{
    const auto numSamples = (int) std::min (source.getNumSamples() / speed, 1.0e9);
    auto next = std::make_unique<Preview>();
    auto& audio = next->audio;
    audio.setSize (source.getNumChannels() > 0 ? 2 : 0, numSamples);

    for (int i = 0; i < audio.getNumChannels(); ++i)
    {
        const auto* input = source.getReadPointer (juce::jmin (i, source.getNumChannels() - 1));

        if (speed == 1.0)
            audio.copyFrom (i, 0, input, numSamples);
        else
            juce::LagrangeInterpolator().process (speed, input, audio.getWritePointer (i), numSamples, source.getNumSamples(), 0);

        FloatSanitizers::sanitizeValues (audio.getWritePointer (i), numSamples);
    }

    stopping = false;
    preview.install (std::move (next));
}

void PreviewPlayer::render (juce::AudioBuffer<float>& output) noexcept
{
    const decltype (preview)::Reader playing (preview);

    if (! playing)
        return;

    const auto numSamples = juce::jmin (output.getNumSamples(), playing->audio.getNumSamples() - playing->position);

    if (numSamples <= 0)
        return;

    auto nextGain = playing->gain;

    if (stopping)
    {
        nextGain *= 0.93f;

        if (nextGain <= 0.001f)
            nextGain = 0.0f;
    }

    for (int i = 0; i < juce::jmin (2, output.getNumChannels(), playing->audio.getNumChannels()); ++i)
        output.addFromWithRamp (i, 0, playing->audio.getReadPointer (i, playing->position), numSamples, playing->gain, nextGain);

    playing->gain = nextGain;
    playing->position = nextGain > 0.0f ? playing->position + numSamples : playing->audio.getNumSamples();
}

} // namespace orva
