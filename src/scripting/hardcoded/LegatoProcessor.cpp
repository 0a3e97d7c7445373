#include "scripting/hardcoded/LegatoProcessor.h"

namespace orva
{

void LegatoProcessor::onInit()
{
    sounding = waiting = {};
    soundingId = -1;
    lastVelocity = 0;
    isPedalDown = false;
}

/** Ends the note also where the pedal would hold it, be its key down or not. */
void LegatoProcessor::endSoundingNote()
{
    constexpr int fadeMilliseconds = 20;

    if (isPedalDown && soundingId > 0)
        synth->addVolumeFade (soundingId, fadeMilliseconds, OrvaEvent::silentGain);
    else if (sounding.exists())
        synth->noteOffByEventId (soundingId);
}

void LegatoProcessor::onNoteOn()
{
    const auto newId = message->makeArtificial();
    endSoundingNote();

    if (sounding.exists())
        waiting = sounding;

    sounding = { currentEvent->getNoteNumber(), currentEvent->getChannel(), currentEvent->getTransposeAmount() };
    soundingId = newId;
    lastVelocity = currentEvent->getVelocity();
}

void LegatoProcessor::onNoteOff()
{
    if (waiting.isKeyOf (*currentEvent))
        waiting = {};

    if (! sounding.isKeyOf (*currentEvent))
        return;

    const auto next = isOff() ? Key() : std::exchange (waiting, {});

    if (next.exists())
    {
        endSoundingNote();
        soundingId = synth->internalAddNoteOn (next.channel, next.note, lastVelocity, 0, 0, next.transposeAmount);
    }
    else
    {
        synth->noteOffByEventId (soundingId);       // the pedal may hold the last one
    }

    sounding = next;
}

void LegatoProcessor::onController()
{
    if (currentEvent->isControllerOfType (64))
        isPedalDown = currentEvent->isPedalDown();
}

void LegatoProcessor::onAllNotesOff()
{
    if (sounding.exists())
        synth->noteOffByEventId (soundingId);

    sounding = waiting = {};
    soundingId = -1;
}

} // namespace orva
