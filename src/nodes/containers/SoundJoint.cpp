#include "nodes/containers/SoundJoint.h"

namespace scriptnode
{

static int getNumVoices (bool isPolyphonic) noexcept    { return isPolyphonic ? VoiceIndex::numSlots : 1; }

int SoundJoint::getLength (const PrepareSpecs& specs) noexcept    { return juce::jlimit (64, 1024, specs.getNumSamples (0.005)); }

void SoundJoint::prepare (const PrepareSpecs& specs, bool isPolyphonic)
{
    voices.prepare (specs);
    voiceIndex = specs.voiceIndex;
    length = getLength (specs);
    past.setSize (specs.numChannels, 2 * length * getNumVoices (isPolyphonic));
    reset();
}

size_t SoundJoint::getNumBytesFor (const PrepareSpecs& specs, bool isPolyphonic) noexcept
{
    return sizeof (float) * static_cast<size_t> (specs.numChannels * 2 * getLength (specs) * getNumVoices (isPolyphonic));
}

void SoundJoint::reset() noexcept
{
    for (auto& voice : voices.getChanged())
        voice.numHeard = voice.numLeft = voice.position = 0;
}

/** Delays would play its sudden beginning later. It is there before the new sound is heard much. */
void SoundJoint::growInput (const Voice& voice, ProcessData& block) const noexcept
{
    const auto numGrowing = length / 4, age = length - voice.numLeft, num = juce::jmin (block.size, numGrowing - age);

    for (auto* channel : block.getChannels())
        for (int i = 0; i < num; ++i)
            channel[i] *= static_cast<float> (age + i) / static_cast<float> (numGrowing);
}

void SoundJoint::join (Voice& voice, ProcessData& block) noexcept
{
    constexpr auto warmUp = 16;             // filters need some samples to find their place
    const auto ringSize = 2 * length, numChannels = juce::jmin (block.numChannels, past.getNumChannels());
    const auto firstSample = voiceIndex != nullptr ? voiceIndex->getSlot() * ringSize : 0;
    const auto numFading = juce::jmin (block.size, voice.numLeft);
    auto position = voice.position;

    for (int c = 0; c < numChannels; ++c)
    {
        auto* ring = past.getWritePointer (c, firstSample);
        auto* samples = block.data[c];
        position = voice.position;

        for (int i = 0; i < block.size; ++i)
        {
            if (i < numFading)
            {
                const auto age = length - voice.numLeft + i;
                const auto progress = static_cast<float> (juce::jmax (0, age - warmUp)) / static_cast<float> (length - warmUp);
                const auto gain = progress * progress * (3.0f - 2.0f * progress);
                const auto before = ring[(voice.breakPosition - 1 - age + ringSize) % ringSize];
                samples[i] = samples[i] * gain + before * (1.0f - gain);
            }

            ring[position] = samples[i];
            position = position + 1 < ringSize ? position + 1 : 0;
        }
    }

    voice.position = position;
    voice.numLeft -= numFading;
    voice.numHeard = juce::jmin (length, voice.numHeard + block.size);
}

} // namespace scriptnode
