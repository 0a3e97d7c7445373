#pragma once

#include "scripting/ScriptingNames.h"
#include "scripting/api/ApiNames.h"
#include "scripting/engine/api/ConstScriptingObject.h"

namespace orva::ScriptingObjects
{

/** An event that a script keeps: a copy of one that has passed, or one that it makes. */
class ScriptingMessageHolder : public ConstScriptingObject
{
public:
    explicit ScriptingMessageHolder (ProcessorWithScriptingContent*);

    juce::Identifier getObjectName() const override         { return "MessageHolder"; }
    juce::String getDebugValue() const override             { return dump(); }

    const OrvaEvent& getEvent() const noexcept              { return event; }
    void setEvent (const OrvaEvent& newEvent) noexcept      { event = newEvent; }

    //==============================================================================
    void setNoteNumber (int newNumber)                      { event.setNoteNumber (juce::jmin (127, newNumber & 255)); }
    void setVelocity (int newVelocity)                      { event.setVelocity (newVelocity); }
    void setControllerNumber (int newNumber)                { event.setControllerNumber (newNumber); }
    void setControllerValue (int newValue)                  { ApiHelpers::setControllerValue (event, newValue); }
    int getControllerNumber() const                         { return event.getControllerNumber(); }
    int getControllerValue() const                          { return ApiHelpers::getControllerValue (event); }
    int getNoteNumber() const                               { return event.getNoteNumber(); }
    int getVelocity() const                                 { return event.getVelocity(); }
    void ignoreEvent (bool shouldBeIgnored)                 { event.ignoreEvent (shouldBeIgnored); }
    int getEventId() const                                  { return event.getEventId(); }
    int getChannel() const                                  { return event.getChannel(); }
    void setChannel (int newChannel)                        { event.setChannel (newChannel); }
    int getGain() const                                     { return event.getGain(); }
    void setGain (int decibels)                             { event.setGain (decibels); }
    int getTransposeAmount() const                          { return event.getTransposeAmount(); }
    void setTransposeAmount (int semitones)                 { event.setTransposeAmount (semitones); }
    int getCoarseDetune() const                             { return event.getCoarseDetune(); }
    void setCoarseDetune (int semitones)                    { event.setCoarseDetune (semitones); }
    int getFineDetune() const                               { return event.getFineDetune(); }
    void setFineDetune (int cents)                          { event.setFineDetune (cents); }
    int getTimestamp() const                                { return event.getTimeStamp(); }
    void setTimestamp (int samples)                         { event.setTimeStamp (samples); }

    /** Takes the constants of the object, such as `holder.NoteOn`. Another number changes nothing. */
    void setType (int newType);
    bool isNoteOn() const                                   { return event.isNoteOn(); }
    bool isNoteOff() const                                  { return event.isNoteOff(); }
    bool isController() const                               { return event.isController(); }

    /** The event in one line of text. */
    juce::String dump() const;

private:
    OrvaEvent event;
};

} // namespace orva::ScriptingObjects
