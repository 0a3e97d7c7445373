#include "core/effects/VoiceEffectProcessor.h"
#include "base/icons/ChainBarPathFactory.h"

namespace orva
{

VoiceEffectProcessor::VoiceEffectProcessor (MainController* controller, const juce::String& id, int voices)
    : EffectProcessor (controller, id, voices)
{
}

void VoiceEffectProcessor::computeMonoChainValues (int startSample, int numSamples)
{
    for (const auto& chain : modChains)
    {
        chain->calculateMonophonicValues (startSample, numSamples);

        if (renderedOnSum)
            chain->calculateVoiceValues (0, startSample, numSamples);
    }
}

void VoiceEffectProcessor::renderVoiceBlock (int voiceIndex, juce::AudioBuffer<float>& buffer, int startSample, int numSamples)
{
    for (const auto& chain : modChains)
        chain->calculateVoiceValues (voiceIndex, startSample, numSamples);

    for (int start = startSample, length = 0, end = startSample + numSamples; start < end; start += length)
    {
        length = getChunkLength (start, end);
        processVoiceBlock (voiceIndex, buffer, start, length);
    }

    if (producesTail())
        tailActive = isAudible (buffer, startSample, numSamples);
}

void VoiceEffectProcessor::startVoice (int voiceIndex, const OrvaEvent&)
{
    for (const auto& chain : modChains)
        chain->startVoice (voiceIndex);
}

void VoiceEffectProcessor::stopVoice (int voiceIndex)
{
    for (const auto& chain : modChains)
        chain->stopVoice (voiceIndex);
}

void VoiceEffectProcessor::resetVoice (int voiceIndex)
{
    for (const auto& chain : modChains)
        chain->resetVoice (voiceIndex);
}

juce::Path VoiceEffectProcessor::getSymbol() const
{
    return ChainBarPathFactory().createPath ("polyphonic-effects");
}

} // namespace orva
