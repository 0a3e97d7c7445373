#include <doctest/doctest.h>
#include "core/controller/EventIdTable.h"

using namespace orva;

TEST_CASE ("event ids: a long note can be ended after any number of others, and none of them gets its id")
{
    EventIdTable table;
    OrvaEvent drone (OrvaEvent::Type::NoteOn, 36, 100, 2);
    table.registerArtificialNoteOn (drone);
    table.addVoice (drone.getEventId());

    for (int i = 0; i < 200000; ++i)
    {
        OrvaEvent grain (OrvaEvent::Type::NoteOn, 60, 100);
        table.registerArtificialNoteOn (grain);

        if (grain.getEventId() == drone.getEventId() || grain.getEventId() == 0)
            FAIL ("an id was given twice");
    }

    const auto found = table.getNoteOn (drone.getEventId());
    CHECK (found.getNoteNumber() == 36);
    CHECK (found.getChannel() == 2);
}
