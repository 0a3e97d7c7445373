#pragma once

#include "core/modulation/VoiceStartModulator.h"
#include "scripting/processors/ScriptedModulator.h"

namespace orva
{

/** The module "ScriptVoiceStartModulator": a script computes one value for each voice that starts. */
class JavascriptVoiceStartModulator : public ScriptedModulator<VoiceStartModulator>
{
public:
    enum Callback { onInit = 0, onVoiceStart, onVoiceStop, onController, onControl };

    JavascriptVoiceStartModulator (MainController*, const juce::String& id, int numVoices, Mode);
    ~JavascriptVoiceStartModulator() override;

    static juce::Identifier getClassType()                  { return "ScriptVoiceStartModulator"; }
    juce::Identifier getType() const override               { return getClassType(); }
    juce::String getDescription() const override            { return "Creates a scriptable modulation value at the start of the voice."; }

    void handleOrvaEvent (const OrvaEvent&) override;
    float startVoice (int voiceIndex) override;
    float calculateVoiceStartValue (const OrvaEvent&) override      { return 0.0f; }

private:
    void registerApiClasses (OrvaJavascriptEngine& script) override { registerModulatorClasses (script); }

    OrvaEvent lastNoteOn;
};

} // namespace orva
