#pragma once

#include "scripting/ScriptingNames.h"
#include "scripting/api/EventFunctions.h"
#include "scripting/engine/api/ConstScriptingObject.h"

namespace orva::ScriptingObjects
{

/** An event that a script keeps: a copy of one that has passed, or one that it makes. The callbacks may share it
    between threads. */
class ScriptingMessageHolder : public ApiHelpers::EventFunctions<ScriptingMessageHolder, ConstScriptingObject>
{
public:
    explicit ScriptingMessageHolder (ProcessorWithScriptingContent*);

    juce::Identifier getObjectName() const override         { return "MessageHolder"; }
    juce::String getDebugValue() const override             { return dump(); }

    OrvaEvent getEvent() const noexcept;
    void setEvent (const OrvaEvent& newEvent) noexcept      { change ([&] (OrvaEvent& e) { e = newEvent; }); }

    //==============================================================================
    void setTimestamp (int samples)                         { change ([=] (OrvaEvent& e) { e.setTimeStamp (samples); }); }

    /** Takes the constants of the object, such as `holder.NoteOn`. Another number changes nothing. */
    void setType (int newType);
    bool isNoteOn() const                                   { return getEvent().isNoteOn(); }
    bool isNoteOff() const                                  { return getEvent().isNoteOff(); }
    bool isController() const                               { return getEvent().isController(); }

    /** The event in one line of text. */
    juce::String dump() const;

private:
    friend EventFunctions;

    template <typename Function>
    void change (Function&& function) noexcept
    {
        const juce::SpinLock::ScopedLockType sl (lock);
        function (event);
    }

    juce::SpinLock lock;
    OrvaEvent event;
};

} // namespace orva::ScriptingObjects
