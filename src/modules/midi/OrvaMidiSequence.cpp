#include "modules/midi/OrvaMidiSequence.h"
#include "base/checked/CheckedInput.h"
#include "base/compression/ZCompressor.h"
#include "base/pools/SafeDecoding.h"
#include "core/controller/SamplesPerQuarter.h"
#include "modules/midi/TrackBuilder.h"

#include <map>
#include <unordered_map>

namespace orva
{

using Reading = SpinReadWriteLock::ScopedReadLock;
using Writing = SpinReadWriteLock::ScopedWriteLock;

/** MIDI files can't hold more between two events: 38 hours at 120 beats a minute. */
static constexpr double lastTick = 0x0fffffff;

/** Marks a stored sequence whose tracks without notes count, too. Older ones lack it, and were counted without them. */
static const juce::Identifier keepsEmptyTracks ("KeepsEmptyTracks");

//==============================================================================
juce::ValueTree OrvaMidiSequence::TimeSignature::exportAsValueTree() const
{
    return { "TimeSignature", { { "NumBars", numBars }, { "Nominator", nominator }, { "Denominator", denominator }, { "LoopStart", loopStart }, { "LoopEnd", loopEnd } } };
}

OrvaMidiSequence::TimeSignature OrvaMidiSequence::TimeSignature::fromValueTree (const juce::ValueTree& tree)
{
    const auto get = [&tree] (const char* name, double fallback, double smallest, double largest)
    {
        const auto value = static_cast<double> (tree.getProperty (name, fallback));
        return value >= smallest && value <= largest ? value : fallback;
    };

    constexpr double smallest = 0.001;

    TimeSignature result;
    result.numBars = get ("NumBars", 0.0, 0.0, lastTick);
    result.nominator = get ("Nominator", 4.0, smallest, lastTick);
    result.denominator = get ("Denominator", 4.0, smallest, lastTick * 16.0);
    result.loopEnd = get ("LoopEnd", 1.0, 0.0, 1.0);
    result.loopStart = juce::jmin (get ("LoopStart", 0.0, 0.0, 1.0), result.loopEnd);
    return result;
}

//==============================================================================
juce::uint32 OrvaMidiSequence::getNextNumber() noexcept
{
    static std::atomic<juce::uint32> last { 0 };
    return ++last;
}

/** Damaged files hold messages that are too short, or data bytes that are none. */
static bool isChannelMessage (const juce::MidiMessage& message)
{
    const auto* data = message.getRawData();
    const auto size = message.getRawDataSize();
    return size >= 2 && size <= 3 && data[0] >= 0x80 && data[0] < 0xf0 && data[1] < 0x80 && (size == 2 || data[2] < 0x80);
}

static std::unique_ptr<OrvaMidiSequence::Track> copyChannelMessages (const juce::MidiMessageSequence& source, double tickFactor)
{
    std::vector<juce::MidiMessage> messages;

    for (const auto* event : source)
        if (isChannelMessage (event->message) && event->message.getTimeStamp() * tickFactor <= lastTick)
            messages.push_back (event->message.withTimeStamp (std::round (event->message.getTimeStamp() * tickFactor)));

    return OrvaMidiSequence::createTrack (std::move (messages));
}

static void readTimeSignature (const juce::MidiFile& file, OrvaMidiSequence::TimeSignature& signature)
{
    signature.nominator = signature.denominator = 4.0;
    auto latest = -1.0;

    for (int i = 0; i < file.getNumTracks(); ++i)
    {
        for (const auto* event : *file.getTrack (i))
        {
            const auto& message = event->message;
            const auto* data = message.getRawData();    // status, type, length, numerator, power of the denominator

            if (message.getRawDataSize() < 5 || ! message.isTimeSignatureMetaEvent() || data[2] < 2 || data[3] == 0 || message.getTimeStamp() < latest)
                continue;

            latest = message.getTimeStamp();
            signature.nominator = data[3];
            signature.denominator = std::exp2 (data[4] % 32);
        }
    }
}

static double countBars (double endTick, OrvaMidiSequence::TimeSignature signature)
{
    constexpr auto sixteenth = OrvaMidiSequence::ticksPerQuarter / 4;
    signature.numBars = 1.0;
    const auto ticksPerBar = signature.getLengthInQuarters() * OrvaMidiSequence::ticksPerQuarter;
    return juce::jmax (1.0, std::floor ((endTick - sixteenth) / ticksPerBar) + 1.0);
}

void OrvaMidiSequence::loadFrom (const juce::MidiFile& file)
{
    load (file, false);
}

void OrvaMidiSequence::load (const juce::MidiFile& file, bool keepEmptyTracks)
{
    const auto division = file.getTimeFormat();
    const auto tickFactor = division > 0 ? static_cast<double> (ticksPerQuarter) / division : 1.0;

    std::vector<std::unique_ptr<Track>> newTracks;
    auto endTick = 0.0;

    for (int i = 0; i < file.getNumTracks(); ++i)
    {
        if (auto track = copyChannelMessages (*file.getTrack (i), tickFactor); keepEmptyTracks || track->getNumEvents() > 0)
        {
            endTick = juce::jmax (endTick, file.getTrack (i)->getEndTime() * tickFactor);
            newTracks.push_back (std::move (track));
        }
    }

    auto signature = getTimeSignature();
    readTimeSignature (file, signature);
    signature.numBars = newTracks.empty() ? 0.0 : countBars (juce::jmin (lastTick, endTick), signature);

    const juce::ScopedLock oneWriter (writerLock);
    const Writing writing (lock);
    tracks.swap (newTracks);    // the old ones go after the lock
    timeSignature = signature;
}

juce::MidiFile OrvaMidiSequence::createMidiFile() const
{
    juce::MidiFile file;
    file.setTicksPerQuarterNote (ticksPerQuarter);

    for (int i = 0; i < getNumTracks(); ++i)
        if (const auto track = copyTrack (i))
            file.addTrack (*track);

    return file;
}

//==============================================================================
juce::ValueTree OrvaMidiSequence::exportAsValueTree() const
{
    auto file = createMidiFile();
    file.setTicksPerQuarterNote (0xe728);   // ticks as they are, whatever a quarter note has

    juce::MemoryOutputStream output;
    file.writeTo (output);

    const auto bytes = output.getMemoryBlock();
    juce::MemoryBlock compressed;

    // Hosts save often, and the best compression of a large score takes seconds.
    constexpr int quickLevel = 3;
    const auto level = bytes.getSize() < 1 << 18 ? zstd::ZCompressorBase::defaultLevel : quickLevel;

    if (zstd::PlainCompressor (zstd::ZCompressorBase::compressOnly, level).compress (bytes, compressed).failed())
        compressed = bytes;

    juce::ValueTree tree ("MidiFile", { { "ID", id } });
    tree.appendChild (getTimeSignature().exportAsValueTree(), nullptr);
    tree.setProperty ("Data", compressed.toBase64Encoding(), nullptr);

    for (int i = 0; i < file.getNumTracks(); ++i)
        if (file.getTrack (i)->getNumEvents() == 0)
            tree.setProperty (keepsEmptyTracks, true, nullptr);

    return tree;
}

void OrvaMidiSequence::restoreFromValueTree (const juce::ValueTree& tree)
{
    auto room = sharedRoom;
    restoreFromValueTree (tree, room);
}

void OrvaMidiSequence::restoreFromValueTree (const juce::ValueTree& tree, size_t& room)
{
    if (const auto newId = tree["ID"].toString(); newId.isNotEmpty())
        id = newId;

    juce::MemoryBlock bytes, expanded;

    if (! checked::decodeBase64 (tree["Data"].toString(), bytes))
        return;

    const auto own = mostForEachPackedByte * bytes.getSize();

    if (zstd::PlainCompressor (zstd::ZCompressorBase::decompressOnly).expand (bytes, expanded, own + room).failed())
        expanded = bytes;       // stored without compression

    room -= juce::jmax (own, expanded.getSize()) - own;
    juce::MemoryInputStream input (expanded, false);
    juce::MidiFile file;
    SafeDecoding::readMidi (input, file, input.getTotalLength());
    load (file, tree[keepsEmptyTracks]);

    if (const auto signature = tree.getChildWithName ("TimeSignature"); signature.isValid())
        setTimeSignature (TimeSignature::fromValueTree (signature));
}

//==============================================================================
OrvaMidiSequence::TimeSignature OrvaMidiSequence::getTimeSignature() const
{
    const Reading reading (lock);
    return timeSignature;
}

void OrvaMidiSequence::setTimeSignature (const TimeSignature& newSignature)
{
    const Writing writing (lock);
    timeSignature = newSignature;
    wantedLoopStart = newSignature.loopStart;
    wantedLoopEnd = newSignature.loopEnd;
}

void OrvaMidiSequence::setLoop (double position, bool isStart)
{
    const Writing writing (lock);
    (isStart ? wantedLoopStart : wantedLoopEnd) = juce::jlimit (0.0, 1.0, position);

    const auto shortest = timeSignature.numBars > 0.0 ? juce::jmin (1.0, 1.0 / (timeSignature.numBars * timeSignature.denominator)) : 0.0;
    timeSignature.loopStart = juce::jmin (wantedLoopStart, 1.0 - shortest);
    timeSignature.loopEnd = juce::jmax (wantedLoopEnd, timeSignature.loopStart + shortest);
}

double OrvaMidiSequence::getLength() const noexcept
{
    if (timeSignature.numBars > 0.0)
        return timeSignature.getLengthInQuarters() * ticksPerQuarter;

    auto length = 0.0;

    for (const auto& track : tracks)
        length = juce::jmax (length, track->getEndTime());

    return length;
}

double OrvaMidiSequence::getLengthInTicks() const
{
    const Reading reading (lock);
    return getLength();
}

double OrvaMidiSequence::findTick (double position) const
{
    const auto length = getLengthInTicks();
    const auto tick = position * length, wholeTick = std::round (tick);
    return std::abs (tick - wholeTick) < length * std::numeric_limits<float>::epsilon() ? wholeTick : tick;
}

juce::Range<double> OrvaMidiSequence::getLoopInTicks() const
{
    const auto signature = getTimeSignature();
    return { findTick (signature.loopStart), findTick (signature.loopEnd) };
}

int OrvaMidiSequence::getNumTracks() const
{
    const Reading reading (lock);
    return static_cast<int> (tracks.size());
}

void OrvaMidiSequence::setCurrentTrackIndex (int index)
{
    currentTrackIndex = juce::isPositiveAndBelow (index, getNumTracks()) ? index : 0;
}

std::unique_ptr<OrvaMidiSequence::Track> OrvaMidiSequence::copyTrack (int index) const
{
    const Reading reading (lock);
    const auto* track = getTrack (index);
    return track != nullptr ? std::make_unique<Track> (*track) : nullptr;
}

void OrvaMidiSequence::createEmptyTrack()
{
    currentTrackIndex = getNumTracks();
    auto track = std::make_unique<Track>();
    exchangeTrack (currentTrackIndex, track);
}

//==============================================================================
/** A time that came from samples must lead back to the same one. */
static int toSamples (double tick, double samplesPerQuarter)
{
    return static_cast<int> (juce::jlimit (0.0, static_cast<double> (OrvaEvent::maxTimeStamp), tick * samplesPerQuarter / OrvaMidiSequence::ticksPerQuarter + 1.0e-6));
}

/** A whole tick if that is the same sample: a note on a beat belongs to a loop that begins there. */
static double toTicks (int samples, double samplesPerQuarter)
{
    const auto tick = samples * static_cast<double> (OrvaMidiSequence::ticksPerQuarter) / samplesPerQuarter;
    return toSamples (std::round (tick), samplesPerQuarter) == samples ? std::round (tick) : tick;
}

/** The last event of the track mostly ended where this stretch begins. */
int OrvaMidiSequence::findEvent (const Track& track, double tick) noexcept
{
    const auto next = lastPlayedIndex + 1;
    const auto numEvents = track.getNumEvents();

    if (next <= numEvents && (next == 0 || timeOf (track, next - 1) < tick) && (next == numEvents || timeOf (track, next) >= tick))
        return next;

    const auto isBefore = [tick] (const Track::MidiEventHolder* event, double) { return event->message.getTimeStamp() < tick; };
    const auto found = static_cast<int> (std::lower_bound (track.begin(), track.end(), tick, isBefore) - track.begin());
    lastPlayedIndex = found - 1;
    return found;
}

OrvaMidiSequence::EventList OrvaMidiSequence::getEventList (double sampleRate, double tempo) const
{
    EventList events;
    const auto samplesPerQuarter = getSamplesPerQuarter (sampleRate, tempo);
    juce::uint16 eventId = 0;

    const auto add = [&] (const juce::MidiMessage& message, double tick)
    {
        OrvaEvent event (message);
        event.setEventId (eventId);
        event.setTimeStamp (toSamples (tick, samplesPerQuarter));
        events.push_back (event);
    };

    const Reading reading (lock);
    const auto* track = getCurrentTrack();

    if (track == nullptr)
        return events;

    events.reserve (static_cast<size_t> (track->getNumEvents()));
    const auto last = juce::jmax (0.0, getLength() - 1.0);

    for (const auto* event : *track)
    {
        const auto tick = juce::jmin (last, event->message.getTimeStamp());

        if (event->noteOffObject != nullptr)
        {
            const auto& noteOff = event->noteOffObject->message;

            if (const auto offTick = juce::jmin (last, noteOff.getTimeStamp()); offTick != tick)
            {
                add (event->message, tick);
                add (noteOff, offTick);
            }

            ++eventId;
        }
    }

    std::stable_sort (events.begin(), events.end(), [] (const OrvaEvent& a, const OrvaEvent& b) { return a.getTimeStamp() < b.getTimeStamp(); });
    return events;
}

std::unique_ptr<OrvaMidiSequence::Track> OrvaMidiSequence::createTrack (const EventList& events, double sampleRate, double tempo, double lengthInTicks)
{
    const auto samplesPerQuarter = getSamplesPerQuarter (sampleRate, tempo);

    /** A note that begins behind the end is the last thing before it. */
    const auto getMessage = [&] (const OrvaEvent& event)
    {
        const auto latest = event.isNoteOn() ? juce::jmax (0.0, lengthInTicks - 2.0) : lengthInTicks;
        const auto tick = toTicks (event.getTimeStamp(), samplesPerQuarter);
        return event.toMidiMessage().withTimeStamp (lengthInTicks > 0.0 ? juce::jmin (tick, latest) : tick);
    };

    /** The events that carry an id. Those that scripts have made all have the same one. */
    struct Users
    {
        int numNoteOns = 0, numNoteOffs = 0;
        const OrvaEvent* noteOff = nullptr;

        bool areOneNote() const noexcept    { return numNoteOns == 1 && numNoteOffs == 1; }
    };

    std::unordered_map<int, Users> ids;
    const auto getUsers = [&ids] (const OrvaEvent& event) -> Users& { return ids[event.getEventId() + (event.isArtificial() ? 0x10000 : 0)]; };

    for (const auto& event : events)
    {
        if (event.isNoteOn())
            ++getUsers (event).numNoteOns;

        if (event.isNoteOff())
            getUsers (event) = { getUsers (event).numNoteOns, getUsers (event).numNoteOffs + 1, &event };
    }

    TrackBuilder builder;
    std::vector<juce::MidiMessage> pairedByKey;
    std::map<std::pair<int, int>, double> lastNoteOns;

    for (const auto& event : events)
    {
        auto message = getMessage (event);

        if (! isChannelMessage (message))
            continue;

        if (event.isNoteOnOrOff() && getUsers (event).areOneNote())
        {
            if (event.isNoteOn())
                builder.addNote (message, getMessage (*getUsers (event).noteOff));

            continue;
        }

        const std::pair key (message.getChannel(), message.getNoteNumber());

        if (event.isNoteOn())
            lastNoteOns[key] = message.getTimeStamp();
        else if (const auto noteOn = lastNoteOns.find (key); event.isNoteOff() && noteOn != lastNoteOns.end() && noteOn->second == message.getTimeStamp())
            message.addToTimeStamp (1.0);       // or it would end the note before

        pairedByKey.push_back (message);
    }

    builder.addTrack (*createTrack (std::move (pairedByKey)));
    return builder.create();
}

std::unique_ptr<OrvaMidiSequence::Track> OrvaMidiSequence::createTrack (std::vector<juce::MidiMessage> messages)
{
    // Notes that end at a time go before those that begin then.
    std::stable_sort (messages.begin(), messages.end(), [] (const auto& a, const auto& b)
    {
        return a.getTimeStamp() != b.getTimeStamp() ? a.getTimeStamp() < b.getTimeStamp() : a.isNoteOff() && ! b.isNoteOff();
    });

    const auto getKey = [] (const juce::MidiMessage& m) { return static_cast<size_t> (128 * (m.getChannel() - 1) + m.getNoteNumber()); };

    // Of the same note twice at once, the first one has no length.
    std::array<const juce::MidiMessage*, 16 * 128> next {};
    std::vector<bool> isLeftOut (messages.size());

    for (auto i = messages.size(); i-- > 0;)
        if (const auto& m = messages[i]; m.isNoteOn())
            if (const auto* following = std::exchange (next[getKey (m)], &m); following != nullptr && following->getTimeStamp() == m.getTimeStamp())
                isLeftOut[i] = true;

    // JUCE would look for the end of each note among all events, and copy the rest of the track for each that is missing.
    auto track = std::make_unique<Track>();
    std::array<Track::MidiEventHolder*, 16 * 128> sounding {};

    for (size_t i = 0; i < messages.size(); ++i)
    {
        const auto& m = messages[i];

        if (isLeftOut[i])
            continue;

        if (! m.isNoteOnOrOff())
        {
            track->addEvent (m);
            continue;
        }

        auto& noteOn = sounding[getKey (m)];

        if (noteOn != nullptr)
            noteOn->noteOffObject = track->addEvent (m.isNoteOff() ? m : juce::MidiMessage::noteOff (m.getChannel(), m.getNoteNumber()).withTimeStamp (m.getTimeStamp()));
        else if (m.isNoteOff())
            track->addEvent (m);

        noteOn = m.isNoteOn() ? track->addEvent (m) : nullptr;
    }

    return track;
}

void OrvaMidiSequence::replaceCurrentTrack (const EventList& events, double sampleRate, double tempo)
{
    auto track = createTrack (events, sampleRate, tempo, getLengthInTicks());
    exchangeTrack (currentTrackIndex, track);
}

void OrvaMidiSequence::exchangeTrack (int trackIndex, std::unique_ptr<Track>& track)
{
    if (track == nullptr)
        track = std::make_unique<Track>();

    const juce::ScopedLock oneWriter (writerLock);
    const auto index = static_cast<size_t> (juce::jmax (0, trackIndex));

    if (index < tracks.size())
    {
        const Writing writing (lock);
        tracks[index].swap (track);
        return;
    }

    // Nothing is allocated while the audio thread might wait.
    std::vector<std::unique_ptr<Track>> longerList (tracks.size() + 1);

    const Writing writing (lock);
    std::move (tracks.begin(), tracks.end(), longerList.begin());
    longerList.back() = std::move (track);
    tracks.swap (longerList);
}

//==============================================================================
juce::RectangleList<float> OrvaMidiSequence::getRectangleList (float width, float height) const
{
    juce::RectangleList<float> list;

    const Reading reading (lock);
    const auto length = getLength();
    const auto* track = getCurrentTrack();

    if (track == nullptr || length <= 0.0)
        return list;

    const auto isScaled = width > 0.0f && height > 0.0f;
    const auto xScale = isScaled ? width : 1.0f, yScale = isScaled ? height : 1.0f;

    for (const auto* event : *track)
    {
        if (event->noteOffObject == nullptr)
            continue;

        const auto x = static_cast<float> (event->message.getTimeStamp() / length);

        if (x >= 1.0f)
            break;

        const auto y = static_cast<float> (127 - event->message.getNoteNumber()) / 128.0f;
        const auto w = juce::jmin (1.0f, static_cast<float> (event->noteOffObject->message.getTimeStamp() / length)) - x;     // as it is played

        if (w > 0.0f)
            list.addWithoutMerging ({ x * xScale, y * yScale, w * xScale, yScale / 128.0f });
    }

    return list;
}

juce::File OrvaMidiSequence::writeToTempFile() const
{
    const auto name = juce::File::createLegalFileName (id.isEmpty() ? "temp" : id);
    const auto file = juce::File::getSpecialLocation (juce::File::tempDirectory).getNonexistentChildFile (name, ".mid");

    const auto signature = getTimeSignature();
    juce::MidiFile midiFile;
    midiFile.setTicksPerQuarterNote (ticksPerQuarter);

    for (int i = 0; i < getNumTracks(); ++i)
    {
        if (auto track = copyTrack (i))
        {
            if (i == 0)
                track->addEvent (juce::MidiMessage::timeSignatureMetaEvent (juce::roundToInt (signature.nominator), juce::roundToInt (signature.denominator)));

            track->addEvent (juce::MidiMessage::endOfTrack().withTimeStamp (juce::jmax (getLengthInTicks(), track->getEndTime())));
            midiFile.addTrack (*track);
        }
    }

    juce::FileOutputStream output (file, 16384);

    if (output.openedOk())
        midiFile.writeTo (output);

    return file;
}

} // namespace orva
