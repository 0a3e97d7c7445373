#pragma once

#include <array>
#include <atomic>
#include "base/events/OrvaEvent.h"
#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/ApiClass.h"
#include "scripting/engine/api/ScriptingObject.h"

namespace orva
{

class ModulatorChain;
class ModulatorSynth;
enum class NoteEnd;

namespace ScriptingApi
{

/** "Synth": the synthesiser that a script belongs to. Scripts play notes with it, run a timer, look at the keys, and find, add and
    remove modules.

    Event functions work in MIDI processors only, and count time in samples from the event whose callback runs. On the success path
    they neither allocate nor wait. */
class Synth : public ScriptingObject,
              public ApiClass
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<Synth>;

    /** The owner may be null: then there is no synthesiser to work on. */
    Synth (ProcessorWithScriptingContent*, ModulatorSynth* owner);

    juce::Identifier getObjectName() const override     { return "Synth"; }

    /** Audio thread, for each event before its callback: keeps the state of the keys and of the sustain pedal. */
    void handleNoteCounter (const OrvaEvent&) noexcept;

    //==============================================================================
    // Notes and other events: SynthEvents.cpp

    /** These return the id of the new note, or -1. */
    int playNote (int noteNumber, int velocity);
    int playNoteWithStartOffset (int channel, int noteNumber, int velocity, int startOffset);
    int addNoteOn (int channel, int noteNumber, int velocity, int timestamp);
    int internalAddNoteOn (int channel, int noteNumber, int velocity, int timestamp, int startOffset);

    /** Plays the note of a key now, tuned and transposed as it came. */
    int playKey (OrvaEvent noteOn, int velocity);

    void noteOff (int noteNumber);
    void addNoteOff (int channel, int noteNumber, int timestamp);
    void noteOffByEventId (int eventId);
    void noteOffDelayedByEventId (int eventId, int timestamp);

    /** A target of -100 dB also ends the note when the fade is over. */
    void addVolumeFade (int eventId, int milliseconds, int targetDecibels);
    void addPitchFade (int eventId, int milliseconds, int targetSemitones, int targetCents);

    void addController (int channel, int number, int value, int timestamp);
    void sendController (int number, int value);

    /** Plays a stored event at its own time stamp. Returns the id of a note-on and the time stamp of a note-off, else 0. */
    int addMessageFromHolder (const juce::var& messageHolder);

    void setVoiceGainValue (int voiceIndex, float gain);
    void setVoicePitchValue (int voiceIndex, float pitchFactor);

    //==============================================================================
    // The timer of the script, the keys, and the synthesiser's settings: SynthTimers.cpp

    void startTimer (double seconds);
    void stopTimer();
    bool isTimerRunning() const;
    double getTimerInterval() const;

    void deferCallbacks (bool shouldBeDeferred);
    void addToFront (bool shouldBeFront);

    int getNumPressedKeys() const           { return numPressedKeys; }
    bool isLegatoInterval() const           { return numPressedKeys != 1; }
    bool isSustainPedalDown() const         { return sustainPedalDown; }
    bool isKeyDown (Within<0, 127> noteNumber) const;

    /** 1, 2, 4 ... 32 ticks a whole note; 0 switches the clock off. */
    void setClockSpeed (int speed);
    void setShouldKillRetriggeredNote (bool shouldBeKilled);

    //==============================================================================
    // Modules, and attributes of the synthesiser itself: SynthModules.cpp

    int getNumChildSynths() const;
    void setAttribute (int index, float value);
    double getAttribute (int index) const;
    void setMacroControl (int macroNumber, Within<0, 127, float> value);
    void setModulatorAttribute (int chain, int modulatorIndex, int attributeIndex, float value);

    /** These return a handle, which is empty when there is no such module. Most of them work in "onInit" and in control callbacks
        only. */
    juce::var getModulator (const juce::String& id);
    juce::var getEffect (const juce::String& id);
    juce::var getMidiProcessor (const juce::String& id);
    juce::var getChildSynth (const juce::String& id);
    juce::var getChildSynthByIndex (int index);
    juce::var getTableProcessor (const juce::String& id);
    juce::var getSampler (const juce::String& id);
    juce::var getSlotFX (const juce::String& id);

    /** These work in every callback. */
    juce::var getAudioSampleProcessor (const juce::String& id);
    juce::var getRoutingMatrix (const juce::String& id);
    juce::var getMidiPlayer (const juce::String& id);

    juce::var getAllModulators (const juce::String& regex);
    juce::var getAllEffects (const juce::String& regex);
    juce::var getIdList (const juce::String& moduleName);
    int getModulatorIndex (int chain, const juce::String& id) const;

    juce::var addModulator (int chain, const juce::String& type, const juce::String& id);
    juce::var addEffect (const juce::String& type, const juce::String& id, int index);
    bool removeModulator (const juce::var& handle);
    bool removeEffect (const juce::var& handle);

private:
    /** Reports what a script did wrong; returns whether it was right. */
    static bool check (bool isRight, const char* message) noexcept;

    bool isOnAudioThread() const noexcept;
    juce::int64 getCurrentTimestamp() const noexcept;
    void addEvent (OrvaEvent, juce::int64 timestamp);
    void registerNoteOn (OrvaEvent&);
    juce::uint16 takeNoteToEnd (int channel, int noteNumber);
    void endNote (int eventId, juce::int64 timestamp, NoteEnd);
    bool canFade (int eventId, int milliseconds) const;

    ModulatorChain* getModulationChain (int chain) const;
    bool canLookForModules (const char* function) const;

    template <class Handle, class Module>
    juce::var findModule (const juce::String& id);

    template <class Handle, class Module>
    juce::var findInInit (const char* function, const juce::String& id);

    template <class Handle, class Module>
    juce::var findAllModules (Processor* root, const juce::String& regex);

    ModulatorSynth* const owner;
    ScriptBaseMidiProcessor* const parentMidiProcessor;
    JavascriptMidiProcessor* const scriptMidiProcessor;

    std::atomic<int> numPressedKeys { 0 };
    std::array<std::atomic<juce::uint32>, 4> pressedKeys {};     // a bit for each note
    std::atomic<bool> sustainPedalDown { false };
};

} // namespace ScriptingApi
} // namespace orva
