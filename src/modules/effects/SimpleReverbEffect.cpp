#include "modules/effects/SimpleReverbEffect.h"

namespace orva
{

SimpleReverbEffect::SimpleReverbEffect (MainController* controller, const juce::String& id) : MasterEffectProcessor (controller, id)
{
    parameterNames.addArray ({ "RoomSize", "Damping", "WetLevel", "DryLevel", "Width", "FreezeMode" });
    modChains.finalise();
}

float SimpleReverbEffect::getAttribute (int index) const
{
    return juce::isPositiveAndBelow (index, static_cast<int> (numParameters)) ? settings[static_cast<size_t> (index)].get() : 1.0f;
}

void SimpleReverbEffect::setInternalAttribute (int index, float value)
{
    if (! juce::isPositiveAndBelow (index, static_cast<int> (numParameters)) || index == DryLevel)
        return;

    settings[static_cast<size_t> (index)] = value;

    if (index == WetLevel)
        settings[DryLevel] = 1.0f - value;

    settingsChanged = true;
}

juce::ValueTree SimpleReverbEffect::exportAsValueTree() const
{
    auto tree = MasterEffectProcessor::exportAsValueTree();
    saveAttributes (tree, savedAttributes);
    return tree;
}

void SimpleReverbEffect::restoreFromValueTree (const juce::ValueTree& tree)
{
    MasterEffectProcessor::restoreFromValueTree (tree);
    loadAttributes (tree, savedAttributes);
}

//==============================================================================
void SimpleReverbEffect::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    MasterEffectProcessor::prepareToPlay (newSampleRate, samplesPerBlock);

    if (newSampleRate <= 0.0)
        return;

    passSettingsOn();
    reverb.setSampleRate (newSampleRate);
    reverb.reset();
}

/** Outside of 0 to 1 the reverb would feed more back than it lets out. */
void SimpleReverbEffect::passSettingsOn() noexcept
{
    const auto get = [this] (Parameters p) { return juce::jlimit (0.0f, 1.0f, settings[p].get()); };
    reverb.setParameters ({ get (RoomSize), get (Damping), get (WetLevel), get (DryLevel), get (Width), get (FreezeMode) });
}

void SimpleReverbEffect::processStereo (juce::AudioBuffer<float>& buffer, int startSample, int numSamples)
{
    if (settingsChanged.exchange (false))
        passSettingsOn();

    reverb.processStereo (buffer.getWritePointer (0, startSample), buffer.getWritePointer (1, startSample), numSamples);
    buffer.applyGain (startSample, numSamples, 0.5f);
}

} // namespace orva
