#pragma once

#include <bitset>
#include "scripting/hardcoded/HardcodedScriptProcessor.h"

namespace orva
{

/** Makes a synthesiser monophonic: a new key ends the last one's note, which sounds again if its key is still held when the new one
    is let go. */
class LegatoProcessor : public HardcodedScriptProcessor
{
public:
    using HardcodedScriptProcessor::HardcodedScriptProcessor;

    static juce::Identifier getClassType()          { return "LegatoWithRetrigger"; }
    juce::Identifier getType() const override       { return getClassType(); }
    juce::String getDescription() const override    { return "Enables monophonic mode and retriggers the pressed key if there was a key release. "; }

private:
    void onNoteOn() override;
    void onNoteOff() override;
    void onController() override;
    void onAllNotesOff() override;

    void endSoundingNote();

    OrvaEvent sounding, waiting;        // the note-ons of their keys; empty without one
    int soundingId = -1, lastVelocity = 0;
    std::bitset<2> pedals;              // sostenuto and sustain, where they are down
};

} // namespace orva
