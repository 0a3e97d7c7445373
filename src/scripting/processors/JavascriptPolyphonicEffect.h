#pragma once

#include "core/effects/VoiceEffectProcessor.h"
#include "scripting/processors/ScriptedModule.h"
#include "scripting/processors/StartedVoices.h"

namespace orva
{

/** The module "PolyScriptFX": a signal graph that works on each voice for itself. Without one the voices pass unchanged. */
class JavascriptPolyphonicEffect : public ScriptedModule<VoiceEffectProcessor>
{
public:
    JavascriptPolyphonicEffect (MainController*, const juce::String& id, int numVoices);
    ~JavascriptPolyphonicEffect() override;

    static juce::Identifier getClassType()                  { return "PolyScriptFX"; }
    juce::Identifier getType() const override               { return getClassType(); }
    juce::String getDescription() const override            { return "A polyphonic scriptable audio effect."; }

    bool wantsPolyphonicNetworks() const override           { return true; }
    bool producesTail() const override                      { return false; }
    void clearTail() override;

    void startVoice (int voiceIndex, const OrvaEvent&) override;
    void stopVoice (int voiceIndex) override;
    void resetVoice (int voiceIndex) override               { voices.end (voiceIndex); }
    void voiceChannelCountChanged (int) override;
    void handleEvent (const OrvaEvent&) override;
    void renderVoiceBlock (int voiceIndex, juce::AudioBuffer<float>&, int startSample, int numSamples) override;

    void processVoiceBlock (int, juce::AudioBuffer<float>&, int, int) override      {}
    void processSubBlock (juce::AudioBuffer<float>&, int, int) override             {}

private:
    void registerApiClasses (OrvaJavascriptEngine&) override;
    void prepareNetwork (ScriptNetwork&) override;

    StartedVoices voices;
    Relaxed<int> numVoiceChannels { 2 };
};

} // namespace orva
