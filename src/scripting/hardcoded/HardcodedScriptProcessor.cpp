#include "scripting/hardcoded/HardcodedScriptProcessor.h"
#include "core/synth/ModulatorSynth.h"
#include "sampler/ModulatorSampler.h"

namespace orva
{

using namespace ScriptingApi;

static Content& createdContent (ProcessorWithScriptingContent& p)   { return *p.getScriptingContent(); }

HardcodedScriptProcessor::HardcodedScriptProcessor (MainController* c, const juce::String& id)
    : ScriptBaseMidiProcessor (c, id),
      message (new Message (this)),
      engine (new Engine (this))
{
    createContent();
    createdContent (*this).setContentName (id);
}

void HardcodedScriptProcessor::setOwnerSynth (ModulatorSynth* newOwner)
{
    ScriptBaseMidiProcessor::setOwnerSynth (newOwner);
    synth = new Synth (this, newOwner);
    onInit();
}

ModulatorSampler* HardcodedScriptProcessor::getSampler() const
{
    return dynamic_cast<ModulatorSampler*> (getOwnerSynth());
}

void HardcodedScriptProcessor::restoreFromValueTree (const juce::ValueTree& tree)
{
    MidiProcessor::restoreFromValueTree (tree);
    onInit();

    if (tree.getChildWithName ("Content").isValid())
        restoreControlValues (tree);

    for (auto* component : content().getComponents())
        controlCallback (component, component->getValue());
}

void HardcodedScriptProcessor::controlCallback (ScriptComponent* component, const juce::var& value)
{
    onControl (*component, static_cast<double> (value));
    sendPooledChangeMessage();
}

void HardcodedScriptProcessor::processEvent (OrvaEvent& event)
{
    if (synth == nullptr)
        return;

    const juce::ScopedValueSetter<OrvaEvent*> current (currentEvent, &event);
    message->setOrvaEvent (&event);
    synth->handleNoteCounter (event);

    switch (event.getType())
    {
        case OrvaEvent::Type::NoteOn:       onNoteOn(); break;
        case OrvaEvent::Type::NoteOff:      onNoteOff(); break;
        case OrvaEvent::Type::Controller:
        case OrvaEvent::Type::PitchBend:
        case OrvaEvent::Type::Aftertouch:   onController(); break;
        case OrvaEvent::Type::AllNotesOff:  onAllNotesOff(); break;

        case OrvaEvent::Type::TimerEvent:
            if (event.getTimerIndex() == getSynthTimerIndex())
            {
                onTimer (event.getTimeStamp());
                event.ignoreEvent (true);
            }
            break;

        default: break;
    }

    message->clearEvent();
}

} // namespace orva
