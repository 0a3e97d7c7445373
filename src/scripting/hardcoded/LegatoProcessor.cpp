#include "scripting/hardcoded/LegatoProcessor.h"

namespace orva
{

static bool isSameKey (const OrvaEvent& noteOn, const OrvaEvent& event)
{
    return ! noteOn.isEmpty() && noteOn.getNoteNumber() == event.getNoteNumber() && noteOn.getChannel() == event.getChannel();
}

/** Ends the note also where a pedal would hold it, be its key down or not. */
void LegatoProcessor::endSoundingNote()
{
    constexpr int fadeMilliseconds = 20;

    if (pedals.any() && soundingId > 0)
        synth->addVolumeFade (soundingId, fadeMilliseconds, OrvaEvent::silentGain);
    else if (! sounding.isEmpty())
        synth->noteOffByEventId (soundingId);
}

void LegatoProcessor::onNoteOn()
{
    const auto newId = message->makeArtificial();
    endSoundingNote();

    if (! sounding.isEmpty())
        waiting = sounding;

    sounding = *currentEvent;
    soundingId = newId;
    lastVelocity = currentEvent->getVelocity();
}

void LegatoProcessor::onNoteOff()
{
    if (isSameKey (waiting, *currentEvent))
        waiting = {};

    if (! isSameKey (sounding, *currentEvent))
        return;

    const auto next = isOff() ? OrvaEvent() : std::exchange (waiting, {});

    if (! next.isEmpty())
    {
        endSoundingNote();
        soundingId = synth->playKey (next, lastVelocity);
    }
    else
    {
        synth->noteOffByEventId (soundingId);       // the pedal may hold the last one
    }

    sounding = next;
}

void LegatoProcessor::onController()
{
    if (currentEvent->isPedal())
        pedals[currentEvent->isControllerOfType (64)] = currentEvent->isPedalDown();
}

void LegatoProcessor::onAllNotesOff()
{
    if (! sounding.isEmpty())
        synth->noteOffByEventId (soundingId);

    sounding = waiting = {};
    soundingId = -1;
}

} // namespace orva
