#include "scripting/processors/JavascriptSynthesiser.h"
#include "core/modulation/ModulatorChain.h"

namespace orva
{

class JavascriptSynthesiser::Voice : public ModulatorSynthVoice
{
public:
    explicit Voice (JavascriptSynthesiser& s) : ModulatorSynthVoice (&s), synth (s) {}

    void startNote (int note, float velocity, juce::SynthesiserSound* sound, int pitchWheel) override
    {
        ModulatorSynthVoice::startNote (note, velocity, sound, pitchWheel);
        uptimeDelta = 1.0;
        synth.withActiveNetwork ([this] (ScriptNetwork& network) { network.startVoice (getVoiceIndex(), getCurrentEvent()); });
    }

    void calculateBlock (int startSample, int numSamples) override
    {
        voiceBuffer.clear (startSample, numSamples);
        synth.range = { startSample, synth.range.number + 1, uptimeDelta / getCurrentEvent().getPitchFactor(), getPitchValues (0) };

        const auto hasNetwork = synth.withActiveNetwork ([&] (ScriptNetwork& network)
        {
            std::array<float*, 16> samples;
            const auto numChannels = juce::jmin (voiceBuffer.getNumChannels(), static_cast<int> (samples.size()));

            for (int i = 0; i < numChannels; ++i)
                samples[static_cast<size_t> (i)] = voiceBuffer.getWritePointer (i, startSample);

            network.processForModule ({ samples.data(), numChannels, numSamples, getVoiceIndex() });
        });

        if (hasNetwork)
        {
            applyGainModulation (startSample, numSamples, voiceBuffer.getNumChannels());
            applyVoiceEffects (startSample, numSamples);
        }
    }

private:
    JavascriptSynthesiser& synth;
};

//==============================================================================
JavascriptSynthesiser::JavascriptSynthesiser (MainController* c, const juce::String& id, int numVoices)
    : ScriptedModule (c, { { "onInit" }, { "onControl", "number value" } }, id, numVoices)
{
    modChains.addChain (*this, "Extra1");
    modChains.addChain (*this, "Extra2");
    finaliseModulationChains();

    for (int i = Extra1; i < numScriptSynthChains; ++i)
    {
        auto* chain = static_cast<ModulatorChain*> (getChildProcessor (i));
        chain->setColour (juce::Colour (0xff888888));
        chain->setParentProcessor (this);
    }

    for (int i = 0; i < numVoices; ++i)
        addVoice (new Voice (*this));

    addSound (new ModulatorSynthSound());
    insertDefaultEnvelope();
}

JavascriptSynthesiser::~JavascriptSynthesiser()
{
    releaseScript();
}

void JavascriptSynthesiser::registerApiClasses (OrvaJavascriptEngine& script)
{
    registerEffectClasses (script);
}

//==============================================================================
Processor* JavascriptSynthesiser::getChildProcessor (int index) const
{
    switch (index)
    {
        case Extra1:    return modChains.getChain (2);
        case Extra2:    return modChains.getChain (3);
        default:        return ModulatorSynth::getChildProcessor (index);
    }
}

float JavascriptSynthesiser::getAttribute (int index) const
{
    return index < numSynthAttributes ? ModulatorSynth::getAttribute (index) : ScriptedModule::getAttribute (index - numSynthAttributes);
}

void JavascriptSynthesiser::setInternalAttribute (int index, float value)
{
    if (index < numSynthAttributes)
        ModulatorSynth::setInternalAttribute (index, value);
    else
        ScriptedModule::setInternalAttribute (index - numSynthAttributes, value);
}

float JavascriptSynthesiser::getDefaultValue (int index) const
{
    return index < numSynthAttributes ? ModulatorSynth::getDefaultValue (index) : ScriptedModule::getDefaultValue (index - numSynthAttributes);
}

juce::Identifier JavascriptSynthesiser::getIdentifierForParameterIndex (int index) const
{
    return index < numSynthAttributes ? ModulatorSynth::getIdentifierForParameterIndex (index)
                                      : ScriptedModule::getIdentifierForParameterIndex (index - numSynthAttributes);
}

int JavascriptSynthesiser::indexOfAttribute (const juce::String& name) const
{
    for (int i = 0; i < numSynthAttributes; ++i)
        if (ModulatorSynth::getIdentifierForParameterIndex (i).toString() == name)
            return i;

    const auto index = ScriptedModule::indexOfAttribute (name);
    return index >= 0 ? numSynthAttributes + index : -1;
}

//==============================================================================
void JavascriptSynthesiser::forwardEventToChains (const OrvaEvent& event)
{
    ModulatorSynth::forwardEventToChains (event);

    if (event.isNoteOnOrOff())
        return;     // come with the voice

    withActiveNetwork ([&] (ScriptNetwork& network)
    {
        for (auto* voice : getActiveVoices())
            network.handleEvent (event, voice->getVoiceIndex());
    });
}

void JavascriptSynthesiser::stopVoiceInChains (int voiceIndex)
{
    withActiveNetwork ([&] (ScriptNetwork& network) { network.stopVoice (voiceIndex, getSynthVoice (voiceIndex)->getCurrentEvent()); });
    ModulatorSynth::stopVoiceInChains (voiceIndex);
}

} // namespace orva
