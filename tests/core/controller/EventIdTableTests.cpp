#include <doctest/doctest.h>
#include "core/controller/EventIdTable.h"

#include <set>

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

TEST_CASE ("event ids: a drum pad that never tells when it comes up is heard however often it is hit, and leaves no note behind")
{
    EventIdTable table;
    std::set<int> sounding;
    int numHits = 0;

    const auto hear = [&] (const OrvaEvent& event)
    {
        REQUIRE (! event.isIgnored());

        if (event.isNoteOn())
            numHits += sounding.insert (event.getEventId()).second;
        else if (event.isNoteOff())
            sounding.erase (event.getEventId());
    };

    for (int i = 0; i < 1000; ++i)
        table.handOn ({ OrvaEvent::Type::NoteOn, 36, 100 }, hear);

    CHECK (numHits == 1000);
    table.handOn ({ OrvaEvent::Type::AllNotesOff, 0, 0 }, hear);
    CHECK (sounding.empty());
}
