#pragma once

#include "core/modulation/TimeVariantModulator.h"
#include "scripting/processors/ScriptAudioBlock.h"
#include "scripting/processors/ScriptedModulator.h"

namespace orva
{

/** The module "ScriptTimeVariantModulator": a script, or a signal graph, computes one modulation signal for all voices. */
class JavascriptTimeVariantModulator : public ScriptedTimeModulator<TimeVariantModulator>
{
public:
    enum Callback { onInit = 0, prepareToPlayCallback, processBlock, onNoteOn, onNoteOff, onController, onControl };

    JavascriptTimeVariantModulator (MainController*, const juce::String& id, Mode);
    ~JavascriptTimeVariantModulator() override;

    static juce::Identifier getClassType()                  { return "ScriptTimeVariantModulator"; }
    juce::Identifier getType() const override               { return getClassType(); }
    juce::String getDescription() const override            { return "Creates a scriptable monophonic modulation signal."; }

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void handleOrvaEvent (const OrvaEvent&) override;
    void calculateBlock (int startValue, int numValues) override;

private:
    int getPreparationCallbackIndex() const override        { return prepareToPlayCallback; }

    AudioSlot<ScriptAudioBlock> block;
};

} // namespace orva
