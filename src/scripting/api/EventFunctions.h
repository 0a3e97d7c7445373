#pragma once

#include "base/events/OrvaEvent.h"
#include "scripting/engine/api/ApiClass.h"

namespace orva::ApiHelpers
{

/** What scripts read and change of an event, be it the one whose callback runs or one that they keep.

    The Object has the functions `getEvent`, and `change` for a function (OrvaEvent&). Its Base is an ApiClass. */
template <class Object, class Base>
class EventFunctions : public Base
{
public:
    template <typename... Arguments>
    explicit EventFunctions (Arguments... arguments) : Base (arguments...)
    {
        this->addFunction ("setNoteNumber", api<&Object::setNoteNumber>);
        this->addFunction ("getNoteNumber", api<&Object::getNoteNumber>);
        this->addFunction ("setVelocity", api<&Object::setVelocity>);
        this->addFunction ("getVelocity", api<&Object::getVelocity>);
        this->addFunction ("setControllerNumber", api<&Object::setControllerNumber>);
        this->addFunction ("getControllerNumber", api<&Object::getControllerNumber>);
        this->addFunction ("setControllerValue", api<&Object::setControllerValue>);
        this->addFunction ("getControllerValue", api<&Object::getControllerValue>);
        this->addFunction ("ignoreEvent", api<&Object::ignoreEvent>);
        this->addFunction ("getEventId", api<&Object::getEventId>);
        this->addFunction ("setChannel", api<&Object::setChannel>);
        this->addFunction ("getChannel", api<&Object::getChannel>);
        this->addFunction ("setGain", api<&Object::setGain>);
        this->addFunction ("getGain", api<&Object::getGain>);
        this->addFunction ("setTransposeAmount", api<&Object::setTransposeAmount>);
        this->addFunction ("getTransposeAmount", api<&Object::getTransposeAmount>);
        this->addFunction ("setCoarseDetune", api<&Object::setCoarseDetune>);
        this->addFunction ("getCoarseDetune", api<&Object::getCoarseDetune>);
        this->addFunction ("setFineDetune", api<&Object::setFineDetune>);
        this->addFunction ("getFineDetune", api<&Object::getFineDetune>);
        this->addFunction ("getTimestamp", api<&Object::getTimestamp>);
    }

    void setNoteNumber (Within<0, 127> number)          { self().change ([=] (OrvaEvent& e) { e.setNoteNumber (juce::jmin (127, number & 255)); }); }
    int getNoteNumber() const                           { return self().getEvent().getNoteNumber(); }
    void setVelocity (Within<0, 127> velocity)          { self().change ([=] (OrvaEvent& e) { e.setVelocity (velocity); }); }
    int getVelocity() const                             { return self().getEvent().getVelocity(); }
    void setControllerNumber (Within<0, 127> number)    { self().change ([=] (OrvaEvent& e) { e.setControllerNumber (number); }); }
    void ignoreEvent (bool shouldBeIgnored)             { self().change ([=] (OrvaEvent& e) { e.ignoreEvent (shouldBeIgnored); }); }
    int getEventId() const                              { return self().getEvent().getEventId(); }
    void setChannel (Within<1, 16> channel)             { self().change ([=] (OrvaEvent& e) { e.setChannel (channel); }); }
    int getChannel() const                              { return self().getEvent().getChannel(); }
    void setGain (Within<-100, 36> decibels)            { self().change ([=] (OrvaEvent& e) { e.setGain (decibels); }); }
    int getGain() const                                 { return self().getEvent().getGain(); }
    void setTransposeAmount (Within<-127, 127> semitones)   { self().change ([=] (OrvaEvent& e) { e.setTransposeAmount (semitones); }); }
    int getTransposeAmount() const                      { return self().getEvent().getTransposeAmount(); }
    void setCoarseDetune (Within<-127, 127> semitones)  { self().change ([=] (OrvaEvent& e) { e.setCoarseDetune (semitones); }); }
    int getCoarseDetune() const                         { return self().getEvent().getCoarseDetune(); }
    void setFineDetune (Within<-127, 127> cents)        { self().change ([=] (OrvaEvent& e) { e.setFineDetune (cents); }); }
    int getFineDetune() const                           { return self().getEvent().getFineDetune(); }
    int getTimestamp() const                            { return self().getEvent().getTimeStamp(); }

    /** The pitch wheel is 128 and aftertouch 129. */
    int getControllerNumber() const
    {
        const OrvaEvent& event = self().getEvent();
        return event.isPitchBend() ? 128 : event.isAftertouch() ? 129 : event.getControllerNumber();
    }

    int getControllerValue() const
    {
        const OrvaEvent& event = self().getEvent();
        return event.isPitchBend() ? event.getPitchBendValue() : event.isAftertouch() ? event.getAftertouchValue() : event.getControllerValue();
    }

    /** The pressure of a whole channel stands where other events have their number. */
    void setControllerValue (int value)
    {
        script::checkRange (value, 0, self().getEvent().isPitchBend() ? 16383 : 127);

        self().change ([=] (OrvaEvent& event)
        {
            if (event.isPitchBend())                event.setPitchBendValue (juce::jlimit (0, 16383, value));
            else if (event.isChannelPressure())     event.setNoteNumber (value);
            else                                    event.setControllerValue (value);
        });
    }

private:
    Object& self() noexcept                             { return static_cast<Object&> (*this); }
    const Object& self() const noexcept                 { return static_cast<const Object&> (*this); }
};

} // namespace orva::ApiHelpers
