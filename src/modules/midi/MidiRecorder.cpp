#include "modules/midi/MidiRecorder.h"

#include <unordered_map>

namespace orva
{

void MidiRecorder::add (const OrvaEvent& event, double tick) noexcept
{
    if (queue.getNumWaiting() < capacity - numKeptForEnds)
        queue.push ({ Entry::Event, event, tick });
}

void MidiRecorder::collect()
{
    const juce::ScopedLock sl (lock);

    for (Entry entry; queue.pop (entry);)
    {
        switch (entry.kind)
        {
            case Entry::Clear:
                finished.clear();
                [[fallthrough]];

            case Entry::Begin:
                pass.clear();
                endTick = -1.0;
                break;

            case Entry::Event:
                pass.push_back (entry);
                break;

            case Entry::End:
                endTick = entry.tick;

                if (! pass.empty())
                    finished.push_back (createTrack (pass, endTick));

                break;
        }
    }
}

std::unique_ptr<MidiRecorder::Track> MidiRecorder::takeFinishedPass()
{
    const juce::ScopedLock sl (lock);
    collect();

    if (finished.empty())
        return nullptr;

    auto first = std::move (finished.front());
    finished.erase (finished.begin());
    return first;
}

std::unique_ptr<MidiRecorder::Track> MidiRecorder::getLastPass (double tickNow)
{
    const juce::ScopedLock sl (lock);
    collect();
    return createTrack (pass, endTick >= 0.0 ? endTick : tickNow);
}

/** Notes that are still held end with the pass; those that began before it are left out. */
std::unique_ptr<MidiRecorder::Track> MidiRecorder::createTrack (const Pass& pass, double endTick)
{
    constexpr auto shortestNote = 1.0;

    struct HeldNote
    {
        int channel, number;
        double tick;
    };

    auto track = std::make_unique<Track>();
    std::unordered_map<int, HeldNote> heldNotes;

    const auto endNote = [&track] (const HeldNote& note, double tick)
    {
        track->addEvent (juce::MidiMessage::noteOff (note.channel, note.number).withTimeStamp (juce::jmax (note.tick + shortestNote, tick)));
    };

    for (const auto& [kind, event, tick] : pass)
    {
        if (event.isNoteOn())
        {
            // The transposition becomes part of the note, for both of its ends.
            const HeldNote note { event.getChannel(), juce::jlimit (0, 127, event.getNoteNumberIncludingTransposeAmount()), tick };
            track->addEvent (juce::MidiMessage::noteOn (note.channel, note.number, static_cast<juce::uint8> (juce::jlimit (1, 127, event.getVelocity()))).withTimeStamp (tick));
            heldNotes[event.getEventId()] = note;
        }
        else if (! event.isNoteOff())
        {
            if (const auto message = event.toMidiMessage(); ! message.isSysEx())
                track->addEvent (message.withTimeStamp (tick));
        }
        else if (const auto held = heldNotes.find (event.getEventId()); held != heldNotes.end())
        {
            endNote (held->second, tick);
            heldNotes.erase (held);
        }
    }

    for (const auto& [id, note] : heldNotes)
        endNote (note, endTick);

    return track;
}

} // namespace orva
