#include "scripting/hardcoded/MuteAllScriptProcessor.h"
#include "scripting/content/components/ScriptButton.h"

namespace orva
{

void MuteAllScriptProcessor::onInit()
{
    ignoreButton = add<ScriptingApi::ScriptButton> ("ignoreButton", 10, 0, "Ignore all events");
    fixButton = add<ScriptingApi::ScriptButton> ("fixStuckNotes", 140, 0, "Fix stuck notes");
    ignoring = false;
    fixing = false;
    heldNotes.reset();
}

void MuteAllScriptProcessor::onNoteOn()
{
    if (ignoring)
        message->ignoreEvent (true);

    heldNotes.set (currentEvent->getNoteNumber());
}

void MuteAllScriptProcessor::onNoteOff()
{
    const auto note = currentEvent->getNoteNumber();

    if (ignoring && ! (fixing && heldNotes[note]))
        message->ignoreEvent (true);

    heldNotes.reset (note);
}

void MuteAllScriptProcessor::onControl (ScriptComponent& component, double newValue)
{
    if (&component == ignoreButton.get())
        ignoring = newValue > 0.5;
    else if (&component == fixButton.get())
        fixing = newValue > 0.5;
}

} // namespace orva
