#pragma once

#include <memory>
#include <optional>
#include <vector>
#include <juce_audio_basics/juce_audio_basics.h>
#include "base/events/OrvaEvent.h"
#include "base/threads/LockfreeQueue.h"

namespace orva
{

/** The notes that are played into a MIDI player while it records, pass by pass. The player's thread only writes it down; others make notes
    of it. Time is in ticks, so the tempo may change meanwhile. */
class MidiRecorder
{
public:
    using Track = juce::MidiMessageSequence;

    /** Where the notes of a pass go: whatever is chosen later, they belong there. */
    struct Target
    {
        juce::uint32 sequence = 0;      // its number; 0 for none
        int track = 0;

        bool operator== (const Target&) const = default;
    };

    struct FinishedPass
    {
        Target target;
        std::unique_ptr<Track> notes;
    };

    // Any thread; allocates nothing.
    void begin (Target target, double tick) noexcept        { queue.push ({ Entry::Begin, {}, tick, target }); }
    void add (const OrvaEvent&, double tick) noexcept;
    void end (double tick) noexcept                         { queue.push ({ Entry::End, {}, tick, {} }); }

    /** Forgets what was played until now, for one track or for all. */
    void clear (Target target) noexcept                     { queue.push ({ Entry::Clear, {}, 0.0, target }); }
    void clearAll() noexcept                                { queue.push ({ Entry::ClearAll, {}, 0.0, {} }); }

    /** True when somebody should call `collect` before there is no more room. */
    bool isFillingUp() const noexcept                       { return queue.getNumWaiting() > capacity / 2; }

    // Any thread but the audio thread.
    void collect();

    /** The oldest pass that has ended and wasn't taken yet, or nothing. */
    std::optional<FinishedPass> takeFinishedPass();

    /** The notes of the present pass until now, or of the last one. */
    std::unique_ptr<Track> getLastPass (double tickNow);

private:
    struct Entry
    {
        enum Kind { Begin, Event, End, Clear, ClearAll };

        Kind kind = Begin;
        OrvaEvent event;
        double tick = 0.0;
        Target target;
    };

    struct Pass
    {
        Target target;
        double start = 0.0, end = -1.0;     // -1 while it goes on
        std::vector<Entry> events;
    };

    static std::unique_ptr<Track> createTrack (const Pass&, double endTick);

    static constexpr int capacity = 4096, numKeptForEnds = 64;

    LockfreeQueue<Entry> queue { capacity };
    juce::CriticalSection lock;             // guards these:
    Pass pass;                              // the present or the last one
    std::vector<FinishedPass> finished;
};

} // namespace orva
