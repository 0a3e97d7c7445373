#include "scripting/hardcoded/LegatoProcessor.h"

namespace orva
{

void LegatoProcessor::onInit()
{
    sounding = {};
    waiting = {};
    soundingId = -1;
    lastVelocity = 0;
}

bool LegatoProcessor::needsEventWhileBypassed (const OrvaEvent& event)
{
    return event.isNoteOff() && sounding.isKeyOf (event);
}

void LegatoProcessor::onNoteOn()
{
    const auto newId = message->makeArtificial();

    if (sounding.exists())
    {
        synth->noteOffByEventId (soundingId);
        waiting = sounding;
    }

    sounding = { currentEvent->getNoteNumber(), currentEvent->getChannel() };
    soundingId = newId;
    lastVelocity = currentEvent->getVelocity();
}

void LegatoProcessor::onNoteOff()
{
    if (waiting.isKeyOf (*currentEvent))
        waiting = {};

    if (! sounding.isKeyOf (*currentEvent))
        return;

    message->ignoreEvent (true);
    synth->noteOffByEventId (soundingId);
    sounding = std::exchange (waiting, {});

    if (sounding.exists() && ! isBypassed())
        soundingId = synth->internalAddNoteOn (sounding.channel, sounding.note, lastVelocity, 0, 0);
    else
        sounding = {};
}

void LegatoProcessor::onController()
{
    if (currentEvent->releasesAllKeys())
        onAllNotesOff();
}

/** Nobody may tell later that a waiting key was let go: it would sound again and hang. */
void LegatoProcessor::onAllNotesOff()
{
    if (sounding.exists())
        synth->noteOffByEventId (soundingId);

    onInit();
}

} // namespace orva
