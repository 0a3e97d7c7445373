#include "modules/midi/TrackBuilder.h"
#include "modules/midi/OrvaMidiSequence.h"

namespace orva
{

static constexpr double shortestNote = 1.0;

void TrackBuilder::addNote (const juce::MidiMessage& noteOn, const juce::MidiMessage& noteOff)
{
    auto end = noteOff.withTimeStamp (juce::jmax (noteOff.getTimeStamp(), noteOn.getTimeStamp() + shortestNote));
    end.setNoteNumber (noteOn.getNoteNumber());
    end.setChannel (noteOn.getChannel());
    notes.push_back ({ noteOn, end });
}

void TrackBuilder::addMessage (const juce::MidiMessage& message)
{
    if (message.isNoteOn())
        notes.push_back ({ message, {}, false });
    else if (! message.isNoteOff())
        others.push_back (message);
}

void TrackBuilder::addTrack (const Track& track)
{
    for (const auto* event : track)
        if (event->noteOffObject != nullptr)
            addNote (event->message, event->noteOffObject->message);
        else
            addMessage (event->message);
}

std::unique_ptr<TrackBuilder::Track> TrackBuilder::create()
{
    const auto getKey = [] (const Note& note) { return std::pair (note.noteOn.getChannel(), note.noteOn.getNoteNumber()); };
    const auto getTick = [] (const Note& note) { return std::round (note.noteOn.getTimeStamp()); };      // as files keep it

    std::stable_sort (notes.begin(), notes.end(), [&] (const Note& a, const Note& b)
    {
        return std::pair (getKey (a), getTick (a)) < std::pair (getKey (b), getTick (b));
    });

    // A program and its controllers are there before the notes of the same time.
    auto messages = std::exchange (others, {});

    for (size_t i = 0; i < notes.size(); ++i)
    {
        auto& note = notes[i];

        if (const auto* const next = i + 1 < notes.size() ? &notes[i + 1] : nullptr; next != nullptr && getKey (*next) == getKey (note))
        {
            if (getTick (*next) == getTick (note))
                continue;

            if (note.hasEnd)
                note.noteOff.setTimeStamp (juce::jmin (note.noteOff.getTimeStamp(), next->noteOn.getTimeStamp()));
        }

        messages.push_back (note.noteOn);

        if (note.hasEnd)
            messages.push_back (note.noteOff);
    }

    notes.clear();
    return OrvaMidiSequence::createTrack (std::move (messages));
}

} // namespace orva
