#include "core/modulation/VoiceStartModulator.h"
#include "base/icons/ChainBarPathFactory.h"

namespace orva
{

VoiceStartModulator::VoiceStartModulator (MainController* controller, const juce::String& id, int voices, Mode m)
    : Modulation (m), Modulator (controller, id, voices), VoiceModulation (voices), voiceValues (static_cast<size_t> (voices), 1.0f)
{
}

void VoiceStartModulator::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    Modulator::prepareToPlay (newSampleRate, samplesPerBlock);
    std::fill (voiceValues.begin(), voiceValues.end(), 1.0f);
}

void VoiceStartModulator::handleOrvaEvent (const OrvaEvent& event)
{
    if (event.isNoteOn() && ! isOff())
        unsortedValue = calculateVoiceStartValue (event);
}

float VoiceStartModulator::startVoice (int voiceIndex)
{
    displayLevels[1] = unsortedValue;
    return voiceValues[static_cast<size_t> (voiceIndex)] = unsortedValue;
}

void VoiceStartModulator::stopVoice (int voiceIndex)
{
    voiceValues[static_cast<size_t> (voiceIndex)] = -1.0f;
}

float VoiceStartModulator::getVoiceStartValue (int voiceIndex) const
{
    return voiceValues[static_cast<size_t> (voiceIndex)];
}

juce::Path VoiceStartModulator::getSymbol() const
{
    return ChainBarPathFactory().createPath ("voice-start-modulator");
}

juce::ValueTree VoiceStartModulator::exportAsValueTree() const
{
    auto tree = Modulator::exportAsValueTree();
    saveIntensity (*this, tree);
    saveDirection (*this, tree);
    saveOwnAttributes (tree);
    return tree;
}

void VoiceStartModulator::restoreFromValueTree (const juce::ValueTree& tree)
{
    Modulator::restoreFromValueTree (tree);
    restoreModulation (*this, tree);
    loadOwnAttributes (tree);
}

} // namespace orva
