#include "modules/midi/MidiFileTracks.h"

#include <stdexcept>

namespace orva
{

using juce::uint8;

static constexpr size_t chunkHead = 8;
static constexpr uint8 meta = 0xff, endOfTrack = 0x2f, timeSignatureType = 0x58;

/** Reads numbers of a file, and throws at its end. */
struct ByteReader
{
    size_t getNumLeft() const noexcept      { return static_cast<size_t> (end - position); }

    const uint8* skip (size_t size)
    {
        if (size > getNumLeft())
            throw std::runtime_error ("The MIDI file ends too early");

        return std::exchange (position, position + size);
    }

    uint8 readByte()                        { return *skip (1); }

    juce::uint32 readLength()
    {
        juce::uint32 value = 0;

        for (int i = 0; i < 4; ++i)
        {
            const auto byte = readByte();
            value = (value << 7) | (byte & 0x7f);

            if (byte < 0x80)
                return value;
        }

        throw std::runtime_error ("The MIDI file is damaged");
    }

    const uint8* position;
    const uint8* end;
};

static void writeLength (std::vector<uint8>& bytes, juce::uint32 value)
{
    for (int shift = 21; shift > 0; shift -= 7)
        if (value >> shift != 0)
            bytes.push_back (static_cast<uint8> (0x80 | ((value >> shift) & 0x7f)));

    bytes.push_back (value & 0x7f);
}

static void writeBigEndian (std::vector<uint8>& bytes, juce::uint32 value, int numBytes)
{
    while (--numBytes >= 0)
        bytes.push_back (static_cast<uint8> (value >> (8 * numBytes)));
}

static bool isMeta (const std::vector<uint8>& event, uint8 type)       { return event[0] == meta && event[1] == type; }

static std::vector<uint8> getBytes (const juce::MidiMessage& message)
{
    return { message.getRawData(), message.getRawData() + message.getRawDataSize() };
}

//==============================================================================
MidiFileTracks::MidiFileTracks (int ticksPerQuarter) : division (ticksPerQuarter)
{
    header = { 'M', 'T', 'h', 'd', 0, 0, 0, 6, 0, 1, 0, 0 };
    writeBigEndian (header, static_cast<juce::uint32> (ticksPerQuarter), 2);
}

MidiFileTracks::MidiFileTracks (const juce::MemoryBlock& file)
{
    ByteReader reader { static_cast<const uint8*> (file.getData()), static_cast<const uint8*> (file.getData()) + file.getSize() };

    while (reader.getNumLeft() >= chunkHead)
    {
        const auto* const start = reader.skip (chunkHead);
        const auto size = juce::ByteOrder::bigEndianInt (start + 4);

        // Some programs write no length for the last track.
        const auto isCut = ! chunks.empty() && size > reader.getNumLeft();
        reader.skip (isCut ? reader.getNumLeft() : size);
        const Bytes bytes (start, reader.position);

        if (! header.empty())
        {
            chunks.push_back ({ std::memcmp (start, "MTrk", 4) == 0, bytes });
            numTracks += chunks.back().isTrack;
        }
        else if (std::memcmp (start, "MThd", 4) == 0 && size >= 6)
        {
            header = bytes;
            division = static_cast<juce::int16> (juce::ByteOrder::bigEndianShort (start + 12));
        }
        else
        {
            break;
        }
    }

    if (numTracks == 0)
        throw std::runtime_error ("This is no MIDI file");
}

juce::MemoryBlock MidiFileTracks::write() const
{
    auto head = header;
    head[10] = static_cast<uint8> (numTracks >> 8);
    head[11] = static_cast<uint8> (numTracks);

    if (numTracks > 1 && head[9] == 0)
        head[9] = 1;        // a file of type 0 has one track

    juce::MemoryBlock file (head.data(), head.size());

    for (const auto& chunk : chunks)
        file.append (chunk.bytes.data(), chunk.bytes.size());

    return file;
}

//==============================================================================
/** All but the channel messages. */
std::vector<MidiFileTracks::Event> MidiFileTracks::readOtherEvents (const Bytes& track)
{
    ByteReader reader { track.data() + chunkHead, track.data() + track.size() };
    std::vector<Event> events;
    juce::int64 tick = 0;
    uint8 channelStatus = 0;

    while (reader.getNumLeft() > 0)
    {
        tick += reader.readLength();
        const auto* const start = reader.position;
        auto status = reader.readByte();

        if (status < 0x80)
        {
            reader.position = start;        // the status is that of the last channel message
            status = channelStatus;
        }

        if (status >= 0x80 && status < 0xf0)
        {
            channelStatus = status;
            reader.skip ((status & 0xe0) == 0xc0 ? 1 : 2);
            continue;
        }

        if (status == meta)
            reader.skip (1);
        else if (status != 0xf0 && status != 0xf7)
            throw std::runtime_error ("The MIDI file is damaged");

        reader.skip (reader.readLength());
        events.push_back ({ tick, { start, reader.position } });

        if (isMeta (events.back().bytes, endOfTrack))
            break;      // some programs fill the rest with zeros
    }

    return events;
}

MidiFileTracks::Bytes MidiFileTracks::writeTrack (std::vector<Event> events, juce::int64 endTick)
{
    std::stable_sort (events.begin(), events.end(), [] (const Event& a, const Event& b) { return a.tick < b.tick; });
    Bytes bytes { 'M', 'T', 'r', 'k', 0, 0, 0, 0 };
    juce::int64 lastTick = 0;

    events.push_back ({ juce::jmax (endTick, events.empty() ? 0 : events.back().tick), { meta, endOfTrack, 0 } });

    for (const auto& event : events)
    {
        writeLength (bytes, static_cast<juce::uint32> (juce::jlimit<juce::int64> (0, 0x0fffffff, event.tick - lastTick)));
        lastTick = event.tick;
        bytes.insert (bytes.end(), event.bytes.begin(), event.bytes.end());
    }

    Bytes size;
    writeBigEndian (size, static_cast<juce::uint32> (bytes.size() - chunkHead), 4);
    std::copy (size.begin(), size.end(), bytes.begin() + 4);
    return bytes;
}

void MidiFileTracks::replaceNotes (int trackIndex, const juce::MidiMessageSequence& messages, const juce::MidiMessage& timeSignature, double endTick)
{
    auto chunk = chunks.begin();

    for (auto numBefore = trackIndex; ! chunk->isTrack || numBefore > 0; ++chunk)
        numBefore -= chunk->isTrack;

    auto signature = Event { 0, getBytes (timeSignature) };
    std::vector<Event> events;

    for (auto& event : readOtherEvents (chunk->bytes))
    {
        if (isMeta (event.bytes, endOfTrack))
            continue;

        if (event.tick == 0 && isMeta (event.bytes, timeSignatureType) && event.bytes.size() == signature.bytes.size())
            std::copy_n (event.bytes.end() - 2, 2, signature.bytes.end() - 2);      // how its metronome ticks
        else
            events.push_back (std::move (event));
    }

    events.push_back (signature);

    for (const auto* event : messages)
        events.push_back ({ std::llround (event->message.getTimeStamp()), getBytes (event->message) });

    chunk->bytes = writeTrack (std::move (events), std::llround (endTick));
}

void MidiFileTracks::addTrack (const juce::MidiMessageSequence& messages)
{
    std::vector<Event> events;

    for (const auto* event : messages)
        events.push_back ({ std::llround (event->message.getTimeStamp()), getBytes (event->message) });

    chunks.push_back ({ true, writeTrack (std::move (events), 0) });
    ++numTracks;
}

} // namespace orva
