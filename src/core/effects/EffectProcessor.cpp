#include "core/effects/EffectProcessor.h"
#include "core/factory/ValueText.h"

namespace orva
{

EffectProcessor::EffectProcessor (MainController* controller, const juce::String& id, int voices)
    : Processor (controller, id, voices)
{
}

void EffectProcessor::handleEvent (const OrvaEvent& event)
{
    modChains.handleEvent (event);
}

void EffectProcessor::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    Processor::prepareToPlay (newSampleRate, samplesPerBlock);
    modChains.prepareToPlay (newSampleRate, samplesPerBlock);
}

juce::ValueTree EffectProcessor::exportAsValueTree() const
{
    auto tree = Processor::exportAsValueTree();
    saveOwnAttributes (tree);
    return tree;
}

void EffectProcessor::restoreFromValueTree (const juce::ValueTree& tree)
{
    Processor::restoreFromValueTree (tree);
    loadOwnAttributes (tree);
}

bool EffectProcessor::isAudible (const juce::AudioBuffer<float>& buffer, int startSample, int numSamples) noexcept
{
    const auto* left = buffer.getReadPointer (0, startSample);
    const auto* right = buffer.getReadPointer (buffer.getNumChannels() > 1 ? 1 : 0, startSample);

    for (int start = 0; start < numSamples; start += 4)
    {
        auto energy = 0.0f;

        for (int i = start; i < juce::jmin (start + 4, numSamples); ++i)
            energy += juce::jmax (left[i] * left[i], right[i] * right[i]);

        if (energy > 0.0001f)
            return true;
    }

    return false;
}

void EffectProcessor::setChainValueText (int chainIndex, std::function<juce::String (float)> toText)
{
    modChains.getChain (chainIndex)->valueToTextConverter = [effect = WeakReference<Processor> (this), toText = std::move (toText)] (float value)
    {
        return effect != nullptr ? toText (value) : valueToPercentText (value);
    };
}

} // namespace orva
