#pragma once

#include <juce_audio_basics/juce_audio_basics.h>
#include "base/threads/WeakReference.h"
#include "base/variables/VariableObject.h"
#include "core/controller/TempoListener.h"

namespace orva
{

class GlobalSettingManager;
class MainController;

/** The transport and tempo of the host. */
class HostTransport
{
public:
    using Position = juce::AudioPlayHead::CurrentPositionInfo;

    HostTransport (MainController&, GlobalSettingManager&);

    /** Audio thread, with the audio lock held: reads the host's position, and tells the listeners of a new tempo. The tree
        renders its next samples this far ahead of it. */
    void startBlock (juce::AudioPlayHead*, int numSamplesAhead, int numSamples, double hostSampleRate);

    /** Audio thread: as of the present block. */
    const Position& getPosition() const noexcept     { return position; }

    bool isPlaying() const noexcept                  { return playing; }

    /** The position for scripts: an object whose properties follow the host. */
    VariableObject* getScriptObject() const noexcept { return scriptObject.get(); }

    //==============================================================================
    /** Beats per minute: the override when there is one, else what the host reports. */
    double getTempo() const noexcept                 { return tempo; }

    /** Audio thread: how much faster than the tempo the beat of the present block is. Hosts tell the tempo at the start of a block, and where it has
        changed since only with the next one. What plays on the beat makes up for that. */
    double getBeatSpeed() const noexcept             { return beatSpeed; }

    /** Audio thread: the quarter notes that have gone by, so many seconds from the start of the present block. They go on while the song stands still. */
    double getBeat (double seconds) const noexcept   { return beat + seconds * beatSpeed * tempo / 60.0; }

    /** Within 32 and 280; 0 or less follows the host again. */
    void setTempoOverride (double);

    void addListener (TempoListener*);
    void removeListener (TempoListener*);

private:
    void updateScriptObject();
    void updateTempo();
    void followBeat (double lastTempo);

    MainController& controller;
    GlobalSettingManager& settings;
    Position position;
    double beat = 0.0, secondsOfBlock = 0.0, beatSpeed = 1.0;
    double nextPosition = 0.0, beatsBehind = 0.0;           // of the song, in quarter notes: where the next block begins, and what was missed
    const VariableObject::Ptr scriptObject;
    std::atomic<double> tempo { 120.0 }, hostTempo { 120.0 };
    std::atomic<bool> playing { false };
    juce::Array<WeakReference<TempoListener>> listeners;   // guarded by the audio lock

    JUCE_DECLARE_NON_COPYABLE (HostTransport)
};

} // namespace orva
