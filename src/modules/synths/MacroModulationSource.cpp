#include "modules/synths/MacroModulationSource.h"
#include "core/controller/MainController.h"
#include "core/macros/MacroManager.h"
#include "core/modulation/ModulationChainBuffer.h"

namespace orva
{

namespace
{
    class MacroModulationSourceSound : public ModulatorSynthSound
    {
    };
}

/** Goes on after its note-off, so that envelopes end where they want to. */
class MacroModulationSourceVoice : public ModulatorSynthVoice
{
public:
    explicit MacroModulationSourceVoice (MacroModulationSource& owner) : ModulatorSynthVoice (&owner), source (owner) {}

    void calculateBlock (int startSample, int numSamples) override
    {
        voiceBuffer.clear (startSample, numSamples);

        if (source.getLastStartedVoice() == this)
            source.moveMacros (startSample, true);
    }

    void checkRelease() override
    {
        if (isBeingKilled())
            resetVoice();
    }

private:
    MacroModulationSource& source;
};

MacroModulationSource::MacroModulationSource (MainController* controller, const juce::String& id, int numVoices)
    : ModulatorSynth (controller, id, numVoices)
{
    for (size_t i = 1; i <= lastValues.size(); ++i)
        modChains.addChain (*this, "Macro " + juce::String (i));

    finaliseModulationChains();

    for (int i = numInternalChains; i < getNumInternalChains(); ++i)
        getOwnRecord (i).getChain().setColour (juce::Colour (0xff90ffb1).withMultipliedSaturation (0.4f).withMultipliedBrightness (0.9f));

    for (int i = 0; i < numVoices; ++i)
        addVoice (new MacroModulationSourceVoice (*this));

    addSound (new MacroModulationSourceSound());

    for (const auto chain : { GainModulation, PitchModulation, EffectChain })
        setChainDisabled (chain, true);
}

void MacroModulationSource::fadeOutAllVoices()
{
    for (auto* voice : activeVoices)
        voice->resetVoice();
}

/** Without a sounding voice, modulators that all voices share still move their macros. */
void MacroModulationSource::prepareSubBlock (int startSample, int numSamples)
{
    ModulatorSynth::prepareSubBlock (startSample, numSamples);

    if (auto* voice = getLastStartedVoice(); voice != nullptr && voice->isSounding())
        return;

    for (int i = numInternalChains; i < getNumInternalChains(); ++i)
        if (auto& record = getOwnRecord (i); record.getChain().hasMonophonicValues())
            record.calculateVoiceValues (0, startSample, numSamples);

    moveMacros (startSample, false);
}

void MacroModulationSource::moveMacros (int startSample, bool withVoice)
{
    auto* macros = getMainController()->getMacroManager().getMacroChain();

    for (size_t i = 0; i < lastValues.size(); ++i)
    {
        const auto& record = getOwnRecord (numInternalChains + static_cast<int> (i));

        if (withVoice ? ! record.getChain().hasActive() : ! record.getChain().hasMonophonicValues())
            continue;

        const auto value = record.getValueAt (startSample);

        if (value != lastValues[i] && macros != nullptr)
            macros->setMacroControl (static_cast<int> (i), value * 127.0f, juce::sendNotificationAsync);

        lastValues[i] = value;
    }
}

} // namespace orva
