#pragma once

#include "core/synth/ModulatorSynth.h"
#include "scripting/processors/ScriptedModule.h"

namespace orva
{

/** The module "ScriptSynth": a synthesiser whose voices play a signal graph. Two more modulation chains are there for the nodes of
    the graph. */
class JavascriptSynthesiser : public ScriptedModule<ModulatorSynth>
{
public:
    enum InternalChain { Extra1 = numInternalChains, Extra2, numScriptSynthChains };

    JavascriptSynthesiser (MainController*, const juce::String& id, int numVoices);
    ~JavascriptSynthesiser() override;

    static juce::Identifier getClassType()                  { return "ScriptSynth"; }
    juce::Identifier getType() const override               { return getClassType(); }
    juce::String getDescription() const override            { return "A polyphonic scriptable synthesiser."; }

    bool wantsPolyphonicNetworks() const override           { return true; }

    Processor* getChildProcessor (int index) const override;
    int getNumChildProcessors() const override              { return numScriptSynthChains; }
    int getNumInternalChains() const override               { return numScriptSynthChains; }

    /** The controls follow the attributes of every synthesiser. */
    float getAttribute (int index) const override;
    void setInternalAttribute (int index, float value) override;
    float getDefaultValue (int index) const override;
    juce::Identifier getIdentifierForParameterIndex (int index) const override;
    int getNumAttributes() const override                       { return numSynthAttributes + ScriptedModule::getNumAttributes(); }
    int indexOfAttribute (const juce::String& name) const override;
    int getAttributeOfControl (int controlIndex) const override { return numSynthAttributes + controlIndex; }

    void forwardEventToChains (const OrvaEvent&) override;
    void stopVoiceInChains (int voiceIndex) override;

    /** Audio thread, for nodes: the values of the voice that is being rendered. Gain, pitch, Extra1 and Extra2. */
    ModulationChainBuffer& getModulation (int chain) noexcept       { return modChains[chain]; }

    /** Audio thread, for nodes: the part of the block that a voice is rendering. Each has another number. */
    struct Range
    {
        /** The factor of the voice's pitch beyond its note-on: modulation, fades and the group around the synthesiser. */
        double getPitchFactor (int sample) const noexcept       { return pitchValues != nullptr ? pitchFactor * pitchValues[sample] : pitchFactor; }

        int start = 0;
        unsigned number = 0;
        double pitchFactor = 1.0;
        const float* pitchValues = nullptr;                     // for each sample of the block
    };

    Range getRange() const noexcept                         { return range; }

private:
    class Voice;

    void registerApiClasses (OrvaJavascriptEngine&) override;

    Range range;
};

} // namespace orva
