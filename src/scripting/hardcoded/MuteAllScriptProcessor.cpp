#include "scripting/hardcoded/MuteAllScriptProcessor.h"
#include "scripting/content/components/ScriptButton.h"

namespace orva
{

void MuteAllScriptProcessor::onInit()
{
    ignoreButton = add<ScriptingApi::ScriptButton> ("ignoreButton", 10, 0, "Ignore all events");
    add<ScriptingApi::ScriptButton> ("fixStuckNotes", 140, 0, "Fix stuck notes");       // none gets stuck: saved instruments have it
    ignoring = false;
}

void MuteAllScriptProcessor::onNoteOn()
{
    message->ignoreEvent (ignoring);
}

void MuteAllScriptProcessor::onControl (ScriptComponent& component, double newValue)
{
    if (&component == ignoreButton.get())
        ignoring = newValue > 0.5;
}

} // namespace orva
