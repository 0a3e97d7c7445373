#include <doctest/doctest.h>
#include "base/events/HeardEvents.h"

using namespace orva;

TEST_CASE ("Heard events: a listener hears the end of what it has heard beginning, and as it began")
{
    const auto make = [] (OrvaEvent::Type type, int number, int channel, int id)
    {
        OrvaEvent event (type, number, 100, channel);
        event.setEventId (static_cast<juce::uint16> (id));
        return event;
    };

    HeardEvents heard;
    auto noteOn = make (OrvaEvent::Type::NoteOn, 60, 3, 7);
    noteOn.setTransposeAmount (-12);
    REQUIRE (heard.takes (noteOn, true));

    auto otherEnd = make (OrvaEvent::Type::NoteOff, 60, 3, 8);
    CHECK_FALSE (heard.takes (otherEnd, true));

    // The end of the note comes after others have moved and transposed it, and while the listener is switched off.
    auto end = make (OrvaEvent::Type::NoteOff, 72, 1, 7);
    CHECK (heard.takes (end, false));
    CHECK (end.getChannel() == 3);
    CHECK (end.getNoteNumber() == 60);
    CHECK (end.getTransposeAmount() == -12);
    CHECK (heard.isEmpty());
}
