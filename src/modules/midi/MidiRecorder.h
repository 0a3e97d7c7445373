#pragma once

#include <memory>
#include <vector>
#include <juce_audio_basics/juce_audio_basics.h>
#include "base/events/OrvaEvent.h"
#include "base/threads/LockfreeQueue.h"

namespace orva
{

/** What is played into a MIDI player while it records, pass by pass. The player's thread only writes it down; others make notes
    of it. Time is in ticks, so the tempo may change meanwhile. */
class MidiRecorder
{
public:
    using Track = juce::MidiMessageSequence;

    // Any thread; allocates nothing.
    void begin() noexcept                                   { queue.push ({ Entry::Begin, {}, 0.0 }); }
    void add (const OrvaEvent&, double tick) noexcept;
    void end (double tick) noexcept                         { queue.push ({ Entry::End, {}, tick }); }

    /** Forgets what was played until now. */
    void clear() noexcept                                   { queue.push ({ Entry::Clear, {}, 0.0 }); }

    /** True when somebody should call `collect` before there is no more room. */
    bool isFillingUp() const noexcept                       { return queue.getNumWaiting() > capacity / 2; }

    // Any thread but the audio thread.
    void collect();

    /** The oldest pass that has ended and wasn't taken yet, or null. */
    std::unique_ptr<Track> takeFinishedPass();

    /** The notes of the present pass until now, or of the last one. */
    std::unique_ptr<Track> getLastPass (double tickNow);

private:
    struct Entry
    {
        enum Kind { Begin, Event, End, Clear };

        Kind kind = Begin;
        OrvaEvent event;
        double tick = 0.0;
    };

    using Pass = std::vector<Entry>;

    static std::unique_ptr<Track> createTrack (const Pass&, double endTick);

    static constexpr int capacity = 4096, numKeptForEnds = 64;

    LockfreeQueue<Entry> queue { capacity };
    juce::CriticalSection lock;             // guards these:
    Pass pass;
    double endTick = -1.0;                  // of the last pass; -1 while it goes on
    std::vector<std::unique_ptr<Track>> finished;
};

} // namespace orva
