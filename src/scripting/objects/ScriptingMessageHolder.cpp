#include "scripting/objects/ScriptingMessageHolder.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

static constexpr auto numTypes = static_cast<int> (OrvaEvent::Type::numTypes);

ScriptingMessageHolder::ScriptingMessageHolder (ProcessorWithScriptingContent* p)
    : EventFunctions (p, p->asProcessor(), numTypes)
{
    addFunction ("setTimestamp", api<&ScriptingMessageHolder::setTimestamp>);
    addFunction ("setType", api<&ScriptingMessageHolder::setType>);
    addFunction ("isNoteOn", api<&ScriptingMessageHolder::isNoteOn>);
    addFunction ("isNoteOff", api<&ScriptingMessageHolder::isNoteOff>);
    addFunction ("isController", api<&ScriptingMessageHolder::isController>);
    addFunction ("dump", api<&ScriptingMessageHolder::dump>);

    for (int type = 0; type < numTypes; ++type)
        addConstant (OrvaEvent::getTypeString (static_cast<OrvaEvent::Type> (type)), type);
}

OrvaEvent ScriptingMessageHolder::getEvent() const noexcept
{
    const juce::SpinLock::ScopedLockType sl (lock);
    return event;
}

void ScriptingMessageHolder::setType (int newType)
{
    if (juce::isPositiveAndBelow (newType, numTypes))
        change ([=] (OrvaEvent& e) { e.setType (static_cast<OrvaEvent::Type> (newType)); });
    else
        reportObjectError ([=] { return "Unknown Type: " + juce::String (newType); });
}

juce::String ScriptingMessageHolder::dump() const
{
    const auto event = getEvent();
    juce::String text;
    text << "Type: " << OrvaEvent::getTypeString (event.getType()) << ", Channel: " << event.getChannel()
         << ", Number: " << event.getNoteNumber() << ", Value: " << event.getVelocity()
         << ", EventId: " << event.getEventId() << ", Timestamp: " << event.getTimeStamp() << ", ";
    return text;
}

} // namespace orva::ScriptingObjects
