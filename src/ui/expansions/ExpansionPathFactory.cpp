#include "ui/expansions/ExpansionPathFactory.h"

namespace orva
{

static juce::Path createExpansionIcon (const char* line)
{
    juce::Path centre, outline;
    centre.restoreFromString (line);
    juce::PathStrokeType (2.0f, juce::PathStrokeType::curved, juce::PathStrokeType::rounded).createStrokedPath (outline, centre);
    return outline;
}

juce::Path ExpansionPathFactory::createPath (const juce::String& name) const
{
    static constexpr Icon icons[]
    {
        { "filebased",    [] { return createExpansionIcon ("m 2 20 l 2 4 9 4 11 7 22 7 22 20 z"); } },
        { "file-based",   [] { return createExpansionIcon ("m 2 20 l 2 4 9 4 11 7 22 7 22 20 z"); } },
        { "intermediate", [] { return createExpansionIcon ("m 2 7 l 12 2 22 7 22 17 12 22 2 17 z m 2 7 l 12 12 22 7 m 12 12 l 12 22"); } },
        { "encrypted",    [] { return createExpansionIcon ("m 4 11 l 20 11 20 22 4 22 z m 7 11 l 7 7 q 7 2 12 2 q 17 2 17 7 l 17 11 m 12 15 l 12 18"); } },
        { "new",          [] { return createExpansionIcon ("m 12 3 l 12 21 m 3 12 l 21 12"); } },
        { "edit",         [] { return createExpansionIcon ("m 3 21 l 4 16 17 3 21 7 8 20 z m 14 6 l 18 10"); } },
        { "open",         [] { return createExpansionIcon ("m 2 20 l 2 4 9 4 11 7 20 7 20 10 m 2 20 l 6 10 23 10 19 20 z"); } },
        { "rebuild",      [] { return createExpansionIcon ("m 20 12 q 20 20 12 20 q 4 20 4 12 q 4 4 12 4 l 18 4 m 14 0 l 18 4 14 8"); } },
        { "undo",         [] { return createExpansionIcon ("m 8 4 l 3 9 8 14 m 3 9 l 15 9 q 21 9 21 15 q 21 20 15 20 l 10 20"); } },
        { "redo",         [] { return createExpansionIcon ("m 16 4 l 21 9 16 14 m 21 9 l 9 9 q 3 9 3 15 q 3 20 9 20 l 14 20"); } },
        { "encode",       [] { return createExpansionIcon ("m 12 2 l 12 15 m 7 10 l 12 15 17 10 m 3 16 l 3 21 21 21 21 16"); } }
    };

    return createFrom (icons, name);
}

} // namespace orva
