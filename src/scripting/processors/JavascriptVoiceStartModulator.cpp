#include "scripting/processors/JavascriptVoiceStartModulator.h"

namespace orva
{

JavascriptVoiceStartModulator::JavascriptVoiceStartModulator (MainController* c, const juce::String& id, int numVoices, Mode m)
    : Modulation (m),
      ScriptedModulator (c, { { "onInit" }, { "onVoiceStart", "voiceIndex" }, { "onVoiceStop", "voiceIndex" }, { "onController" }, { "onControl", "number value" } },
                         id, numVoices, m)
{
    editorStateIds.add ("externalPopupShown");
}

JavascriptVoiceStartModulator::~JavascriptVoiceStartModulator()
{
    releaseScript();
}

void JavascriptVoiceStartModulator::handleOrvaEvent (const OrvaEvent& event)
{
    const juce::var firstVoice (0);     // whatever voice has stopped

    if (event.isNoteOn())
        lastNoteOn = event;

    if (event.isNoteOff())
        handleScriptEvent (event, onVoiceStop, { &firstVoice, 1 });
    else
        handleScriptEvent (event, event.isController() ? onController : -1);
}

float JavascriptVoiceStartModulator::startVoice (int voiceIndex)
{
    // A script without the callback, or one that is being compiled, leaves the last value.
    if (getSnippet (onVoiceStart)->isActive())
    {
        withEngine ([&] (auto&)
        {
            const juce::var index (voiceIndex);
            const auto value = static_cast<float> (runEventCallback (lastNoteOn, onVoiceStart, { &index, 1 }));
            unsortedValue = std::isfinite (value) ? value : 0.0f;
        });
    }

    return VoiceStartModulator::startVoice (voiceIndex);
}

} // namespace orva
