#include "scripting/hardcoded/ReleaseTriggerScriptProcessor.h"
#include "scripting/content/components/ScriptButton.h"
#include "scripting/content/components/ScriptSlider.h"
#include "scripting/content/components/ScriptTable.h"
#include "scripting/objects/ScriptingMessageHolder.h"

namespace orva
{

using ScriptingObjects::ScriptingMessageHolder;

ReleaseTriggerScriptProcessor::ReleaseTriggerScriptProcessor (MainController* c, const juce::String& id)
    : HardcodedScriptProcessor (c, id),
      releaseNote (new ScriptingMessageHolder (this))
{
}

void ReleaseTriggerScriptProcessor::onInit()
{
    content().setSize (content().getWidth(), 100);
    content().setColour (juce::Colour (0xff8c78c8));
    content().setContentName (getName());

    attenuateButton = add<ScriptingApi::ScriptButton> ("TimeAttenuate", 0, 0);
    auto knob = add<ScriptingApi::ScriptSlider> ("Time", 0, 50);
    knob->setRange (0.0, 20.0, 0.1);
    timeKnob = knob;

    timeTable = add<ScriptingApi::ScriptTable> ("TimeTable", 140, 0);
    timeTable->setScriptObjectPropertyWithChangeMessage ("width", 480);
    timeTable->setScriptObjectPropertyWithChangeMessage ("height", 100);

    notes = {};
}

void ReleaseTriggerScriptProcessor::onControl (ScriptComponent& component, double newValue)
{
    if (&component != attenuateButton.get())
        return;

    for (ScriptComponent* c : { timeKnob.get(), static_cast<ScriptComponent*> (timeTable.get()) })
        c->setScriptObjectPropertyWithChangeMessage ("visible", newValue != 0.0);
}

void ReleaseTriggerScriptProcessor::onNoteOn()
{
    message->ignoreEvent (true);
    notes[static_cast<size_t> (currentEvent->getNoteNumber() & 127)] = { *currentEvent, engine->getUptime() };
}

void ReleaseTriggerScriptProcessor::onNoteOff()
{
    message->ignoreEvent (true);

    auto& note = notes[static_cast<size_t> (currentEvent->getNoteNumber() & 127)];

    if (note.noteOn.isEmpty())
        return;

    note.velocityOfRelease = mpeMode ? currentEvent->getVelocity() : note.noteOn.getVelocity();
    note.isHeldByPedal = isHeldByPedal (note.noteOn);

    if (! note.isHeldByPedal)
        playRelease (note);
}

/** In MPE mode the pedal is on the first channel and holds the notes of all. */
bool ReleaseTriggerScriptProcessor::isHeldByPedal (const OrvaEvent& noteOn) const
{
    return pedals[static_cast<size_t> (noteOn.getChannel() & 15)] || (mpeMode && pedals[1]);
}

void ReleaseTriggerScriptProcessor::onController()
{
    if (! currentEvent->isControllerOfType (64))
        return;

    pedals[static_cast<size_t> (currentEvent->getChannel() & 15)] = currentEvent->isPedalDown();

    for (auto& note : notes)
        if (note.isHeldByPedal && ! isHeldByPedal (note.noteOn))
            playRelease (note);
}

void ReleaseTriggerScriptProcessor::onAllNotesOff()
{
    for (auto& note : notes)
        note.isHeldByPedal = false;
}

void ReleaseTriggerScriptProcessor::playRelease (Note& note)
{
    note.isHeldByPedal = false;

    auto release = note.noteOn;
    release.ignoreEvent (false);
    release.setVelocity (static_cast<int> (note.velocityOfRelease * getAttenuation (note)));
    release.setTimeStamp (currentEvent->getTimeStamp());

    if (release.getVelocity() == 0)
        return;

    static_cast<ScriptingMessageHolder*> (releaseNote.getObject())->setEvent (release);
    synth->addMessageFromHolder (releaseNote);
}

double ReleaseTriggerScriptProcessor::getAttenuation (const Note& note)
{
    if (static_cast<int> (valueOf (*attenuateButton)) != 1)
        return 1.0;

    const auto longest = valueOf (*timeKnob);
    const auto held = engine->getUptime() - note.startTime;
    return timeTable->getTableValue (longest > 0.0 ? static_cast<int> (juce::jlimit (0.0, 127.0, held / longest * 127.0)) : 0);
}

} // namespace orva
