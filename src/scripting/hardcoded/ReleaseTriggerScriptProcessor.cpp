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

    noteOnTimes.fill (0.0);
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

    const auto note = static_cast<size_t> (juce::jmin (127, static_cast<int> (currentEvent->getNoteNumber())));
    lastNoteOns[note] = *currentEvent;
    noteOnTimes[note] = engine->getUptime();
}

void ReleaseTriggerScriptProcessor::onNoteOff()
{
    message->ignoreEvent (true);

    const auto note = static_cast<size_t> (juce::jmin (127, static_cast<int> (currentEvent->getNoteNumber())));
    auto release = lastNoteOns[note];

    const auto fullVelocity = mpeMode ? currentEvent->getVelocity() : release.getVelocity();
    const auto velocity = static_cast<int> (fullVelocity * getAttenuation (note));

    if (velocity <= 0 || release.isEmpty())
        return;

    release.setVelocity (velocity);
    release.ignoreEvent (false);
    release.setTimeStamp (currentEvent->getTimeStamp());

    static_cast<ScriptingMessageHolder*> (releaseNote.getObject())->setEvent (release);
    synth->addMessageFromHolder (releaseNote);
}

double ReleaseTriggerScriptProcessor::getAttenuation (size_t note)
{
    if (static_cast<int> (valueOf (*attenuateButton)) != 1)
        return 1.0;

    const auto longest = valueOf (*timeKnob);
    const auto held = engine->getUptime() - noteOnTimes[note];
    return timeTable->getTableValue (longest > 0.0 ? static_cast<int> (juce::jlimit (0.0, 127.0, held / longest * 127.0)) : 0);
}

} // namespace orva
