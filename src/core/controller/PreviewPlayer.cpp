#include "core/controller/PreviewPlayer.h"

#include "base/data/FloatSanitizers.h"

namespace orva
{

void PreviewPlayer::play (juce::AudioBuffer<float> audio)
{
    auto next = std::make_unique<Preview>();
    next->audio = std::move (audio);

    for (int i = 0; i < next->audio.getNumChannels(); ++i)
        FloatSanitizers::sanitizeValues (next->audio.getWritePointer (i), next->audio.getNumSamples());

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
