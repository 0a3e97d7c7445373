#pragma once

#include <memory>
#include "modules/midi/MidiPlayer.h"
#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/ConstScriptingObject.h"
#include "scripting/objects/ModulePointer.h"

namespace orva::ScriptingObjects
{

/** A script's handle on a MIDI player. It doesn't keep the player alive: without one, or without a selected sequence, every function
    returns nothing, 0 or false, and changes nothing.

    Functions that change sequences wait for others, and so do nothing in callbacks on the audio thread. */
class ScriptedMidiPlayer : public ConstScriptingObject
{
public:
    /** The player may be null. */
    ScriptedMidiPlayer (ProcessorWithScriptingContent*, MidiPlayer*);
    ~ScriptedMidiPlayer() override;

    juce::Identifier getObjectName() const override     { return "MidiPlayer"; }
    juce::String getDebugDataType() const override      { return "MidiPlayer"; }
    juce::String getDebugName() const override;
    juce::String getDebugValue() const override;
    bool objectExists() const override                  { return getPlayer() != nullptr; }

    //==============================================================================
    // Playing. Time stamps count samples.

    bool play (int timestamp);
    bool stop (int timestamp);
    bool record (int timestamp);

    /** From 0 to 1. */
    double getPlaybackPosition() const;
    void setPlaybackPosition (double);

    //==============================================================================
    // Sequences. Tracks and sequences are counted from 1.

    bool isEmpty() const                                { return getSequence() == nullptr; }
    int getNumSequences() const;
    int getNumTracks() const;
    void setSequence (int number);
    void setTrack (int number);

    /** Adds an empty sequence and selects it. */
    void create (int nominator, int denominator, int numBars);

    /** Files are named by a pool reference or a File object. An empty name only clears. */
    bool setFile (const juce::var& file, bool clearExistingSequences, bool selectNewSequence);
    bool saveAsMidiFile (const juce::var& file, int trackIndex);
    juce::var getMidiFileList() const;

    /** An object with "Nominator", "Denominator", "NumBars", "LoopStart" and "LoopEnd". */
    juce::var getTimeSignature() const;
    bool setTimeSignature (const juce::var&);

    //==============================================================================
    // The notes of the current track

    /** An array of message holders, whose times count samples from the start of the sequence; and back. */
    juce::var getEventList() const;
    void flushMessageList (const juce::var& messageHolders);

    void reset();
    void undo();
    void redo();

    /** An array of [x, y, w, h] for a picture of this size. */
    juce::var getNoteRectangleList (const juce::var& targetBounds) const;

    /** The panel is painted anew when the notes change, and on request as the player moves on. */
    void connectToPanel (const juce::var& panel);
    void setRepaintOnPositionChange (bool shouldRepaint);

private:
    class PanelUpdater;

    MidiPlayer* getPlayer() const noexcept              { return dynamic_cast<MidiPlayer*> (player.get()); }

    /** Returns what the function (MidiPlayer&) does; false without a player. While a state is opened, the phrases are the user's. */
    template <typename Change>
    bool change (Change&&);
    void setAttribute (MidiPlayer::AttributeIndex, double value);
    OrvaMidiSequence::Ptr getSequence() const;
    bool isOnAudioThread() const noexcept;

    const ApiHelpers::ModulePointer player;
    std::shared_ptr<PanelUpdater> panelUpdater;         // lives on the message thread
};

} // namespace orva::ScriptingObjects
