#pragma once

#include <atomic>
#include <juce_audio_basics/juce_audio_basics.h>
#include "base/events/OrvaEventBuffer.h"

namespace orva
{

class MainController;

/** The events on their way to the module tree: the host's MIDI, the keys of the interface, and what was asked for between two blocks.

    No end of a note or pedal is lost, even when the instrument is silent, the audio stands still, or a block has more events than there is
    room for. For the audio thread, but for the requests. */
class IncomingEvents
{
public:
    explicit IncomingEvents (MainController&);

    /** Not on the audio thread, and while no block is rendered. */
    void prepare();

    /** Takes and empties the messages of a block that is rendered. The samples that were rendered ahead are over: events in them move to the next
        ones. */
    void collect (juce::MidiBuffer&, int numSamples, int numRenderedAhead);

    /** Keeps from a silent block whatever must be heard later: notes and pedals that come up, and where the wheels are. */
    void keep (const juce::MidiBuffer&);

    /** The events of the next samples, valid until the next call. Those right at the end, nearer to it than the distance, belong to the samples behind them. */
    OrvaEventBuffer& takeNext (int numSamples, int distanceFromEnd);

    //==============================================================================
    // Any thread

    /** The next block starts with an all-notes-off, before which all keys come up. */
    void requestAllNotesOff() noexcept          { allNotesOffRequested = true; }

    /** Timers and phrases that start while this is true outlive the all-notes-off. */
    bool isAllNotesOffPending() const noexcept  { return allNotesOffRequested; }

    /** The next block starts with the pitch wheel and controller 74 in the middle. */
    void requestWheelsAtRest() noexcept         { wheelsAtRestRequested = true; }

    /** The host has stopped the audio for a while. The next block starts with an all-notes-off, too. */
    void audioWasStopped() noexcept             { hasMissedBlocks = true; }

    /** The same for a host that goes on asking for blocks, but lets nobody hear them. */
    void requestRestart() noexcept              { restartRequested = true; }

    /** These end what notes have started, and nothing else. */
    static bool isRestart (const OrvaEvent& e) noexcept     { return e.isAllNotesOff() && e.getVelocity() == restart; }

    /** Another number than before means that events have arrived. */
    unsigned getCount() const noexcept          { return count; }

private:
    static constexpr int restart = 1;

    static void addTo (OrvaEventBuffer&, const OrvaEvent&);
    bool endsNothing (const OrvaEvent&) const noexcept;
    void keep (const OrvaEvent&);
    void takeKeptEvents();
    void addWithReset (const OrvaEvent&);
    void startWith (std::initializer_list<OrvaEvent>);
    void liftPedals();

    MainController& controller;
    std::atomic<bool> allNotesOffRequested { false }, restartRequested { false }, wheelsAtRestRequested { false }, hasMissedBlocks { false };
    std::atomic<unsigned> count { 0 };

    OrvaEventBuffer next, waiting;      // for the samples that are rendered now, and for those behind them
    OrvaEventBuffer due;                // on their way from the latter to the former; a member, because a new buffer is cleared first
    OrvaEventBuffer kept;               // of silent blocks
    juce::MidiBuffer keptController;    // one of them

    JUCE_DECLARE_NON_COPYABLE (IncomingEvents)
};

} // namespace orva
