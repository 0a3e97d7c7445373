/*
 * Ties the samples of a map to the channel files that hold their audio. The constructor reads the
 * samples into one table for each file, then maps and checks the files in the same order, so one
 * channel index fits tables, files, times and readers. A misfit throws SampleLoadingError, and no
 * object comes about. Later, findSample turns a map's node into the sample index that getSampleKey
 * and createSubsectionReader take.
 */
#include "sampler/streaming/OlacMonolithInfo.h"
#include "sampler/sounds/SampleProperties.h"

#include "base/checked/CheckedInput.h"
#include "base/pools/SafeDecoding.h"

namespace orva
{

static juce::String makeMonolithId (const juce::Array<juce::File>& channelFiles)
{
    // A file named Piano_Sustain.ch1 gives Piano/Sustain. Underscores that belong to the name
    // become slashes too, which hasReference allows for.
    return channelFiles.isEmpty() ? juce::String()
                                  : channelFiles.getFirst().getFileNameWithoutExtension().replaceCharacter ('_', '/');
}

OlacMonolithInfo::OlacMonolithInfo (const juce::ValueTree& sampleMap, const juce::Array<juce::File>& files)
    : id (makeMonolithId (files)),
      channelFiles (files)
{
    // Comes first, since it throws when the number of files is wrong, before one is opened.
    readSampleTables (sampleMap);

    for (int i = 0; i < channelFiles.size(); ++i)
    {
        // Noted before opening: if the file is replaced in between, isUpToDate notices.
        modificationTimes.add (channelFiles[i].getLastModificationTime());
        memoryReaders.push_back (openChannelFile (sampleMap, i, channelFiles[i]));
    }
}

bool OlacMonolithInfo::isUpToDate() const
{
    for (int i = 0; i < channelFiles.size(); ++i)
        if (channelFiles[i].getLastModificationTime() != modificationTimes[i])
            return false;

    return true;
}

int OlacMonolithInfo::getNumChannelFiles (const juce::ValueTree& sampleMap)
{
    // The largest counts: a split amount of 4 without microphones gives 4, two microphones without
    // a split give 2, and an empty map gives 1.
    return juce::jmax (1, (int) sampleMap["MonolithSplitAmount"], sampleMap.getChild (0).getNumChildren());
}

bool OlacMonolithInfo::hasReference (const juce::String& monolithReference) const
{
    // Grand_Piano/Soft has the id Grand/Piano/Soft, as made from its file name. With underscores
    // throughout, both are the same.
    return monolithReference.replaceCharacter ('/', '_') == id.replaceCharacter ('/', '_');
}

void OlacMonolithInfo::readSampleTables (const juce::ValueTree& sampleMap)
{
    const auto numTables = getNumChannelFiles (sampleMap);

    // Checked before the resize, as the number comes from the map. Equal numbers give each table
    // its file.
    if (numTables > maxNumChannelFiles || numTables != channelFiles.size())
        throw SampleLoadingError { id, "The sample map doesn't fit its " + juce::String (channelFiles.size()) + " channel files" };

    sampleTables.resize ((size_t) numTables);

    for (auto& table : sampleTables)
        table.reserve ((size_t) sampleMap.getNumChildren());

    for (const auto& sample : sampleMap)
        addSample (sample);
}

void OlacMonolithInfo::addSample (const juce::ValueTree& sample)
{
    const auto fileName = sample[SampleIds::FileName].toString();

    if (! sample.hasProperty (SampleIds::MonolithLength) || ! sample.hasProperty (SampleIds::MonolithOffset))
        throw SampleLoadingError { fileName, "\nhas no monolith metadata (probably an export error)" };

    SampleEntry entry { sample[SampleIds::SampleRate], sample[SampleIds::MonolithLength], sample[SampleIds::MonolithOffset], fileName };

    // Each table gets an entry for every sample, so a sample has the same index, offset and length
    // in all of them.
    for (size_t i = 0; i < sampleTables.size(); ++i)
    {
        // Each microphone has a name of its own. The samples of a split map have none but their own.
        const auto microphone = sample.getChild ((int) i);
        entry.fileName = microphone.isValid() ? microphone[SampleIds::FileName].toString() : fileName;
        sampleTables[i].push_back (entry);
    }
}

/** The end of the last sample in a channel file, in frames. */
static juce::int64 findEnd (const juce::ValueTree& sampleMap, int channelIndex)
{
    juce::int64 end = 0;

    // A sample without a split index counts for whichever file is asked about.
    for (const auto& sample : sampleMap)
        if ((int) sample.getProperty ("MonolithSplitIndex", channelIndex) == channelIndex)
            end = juce::jmax (end, (juce::int64) sample[SampleIds::MonolithOffset] + (juce::int64) sample[SampleIds::MonolithLength]);

    return end;
}

std::unique_ptr<OlacMonolithInfo::Reader> OlacMonolithInfo::openChannelFile (const juce::ValueTree& sampleMap, int channelIndex, const juce::File& file)
{
    const auto fail = [&file] (const char* reason) { throw SampleLoadingError { file.getFileName(), reason }; };

    std::unique_ptr<juce::MemoryMappedAudioFormatReader> opened (olac::OrvaLosslessAudioFormat().createMemoryMappedReader (file));
    std::unique_ptr<Reader> reader (dynamic_cast<Reader*> (opened.release()));

    if (reader == nullptr || ! reader->mapEntireFile() || reader->getMappedSection().isEmpty() || ! reader->getDecoder().hasAllBlocks())
        fail ("File is corrupt");

    // Maps that were packed before there were fingerprints have none.
    const auto fingerprints = juce::StringArray::fromTokens (sampleMap["MonolithFingerprints"].toString(), ";", {})[channelIndex];
    // Semicolons separate the files and commas the fingerprints one file may have: "a,b;c" allows
    // a or b for the first and c for the second. A file without a place in the list passes.
    const auto isKnown = fingerprints.isEmpty() || juce::StringArray::fromTokens (fingerprints, ",", {}).contains (reader->getHeader().getFingerprint());

    // A sample may end where the file does: 600 + 400 frames fit into 1000, 600 + 401 don't.
    if (! isKnown || findEnd (sampleMap, channelIndex) > reader->lengthInSamples)
        fail ("The file belongs to another version of the sample map");

    return reader;
}

int OlacMonolithInfo::findSample (const juce::ValueTree& sampleNode) const
{
    // The first table will do, since offsets and lengths are the same in all, and there is at
    // least one.
    const auto& table = sampleTables.front();
    const juce::int64 offset = sampleNode[SampleIds::MonolithOffset], length = sampleNode[SampleIds::MonolithLength];
    const auto isWanted = [&] (const SampleEntry& entry) { return entry.offset == offset && entry.length == length; };

    // Few maps are edited, so it mostly is where it was.
    if (const auto index = sampleNode.getParent().indexOf (sampleNode);
        juce::isPositiveAndBelow (index, table.size()) && isWanted (table[(size_t) index]))
        return index;

    // If the first sample was removed from the map, the node of the second has index 0 but is
    // found at 1. Of several equal ones, the first is given.
    const auto found = std::find_if (table.begin(), table.end(), isWanted);
    return found != table.end() ? (int) (found - table.begin()) : -1;
}

bool OlacMonolithInfo::hasSamplesOf (const juce::ValueTree& sampleMap) const
{
    // A map that needs fewer channel files passes too, as does one without samples.
    return getNumChannelFiles (sampleMap) <= channelFiles.size()
        && std::all_of (sampleMap.begin(), sampleMap.end(), [this] (const auto& sample) { return findSample (sample) >= 0; });
}

juce::String OlacMonolithInfo::getSampleKey (int channelIndex, int sampleIndex) const
{
    const auto* entry = getEntry (channelIndex, sampleIndex);

    if (entry == nullptr)
        return {};

    // The time is the one noted at loading, so the keys of this object don't change when the file
    // does.
    return channelFiles[channelIndex].getFullPathName() + "|" + juce::String (modificationTimes[channelIndex].toMilliseconds())
           + "|" + juce::String (entry->offset) + "|" + juce::String (entry->length);
}

const OlacMonolithInfo::SampleEntry* OlacMonolithInfo::getEntry (int channelIndex, int sampleIndex) const noexcept
{
    // A bad index gives null, as does the -1 of findSample below.
    if (! juce::isPositiveAndBelow (channelIndex, sampleTables.size()))
        return nullptr;

    const auto& table = sampleTables[(size_t) channelIndex];
    return juce::isPositiveAndBelow (sampleIndex, table.size()) ? &table[(size_t) sampleIndex] : nullptr;
}

OlacMonolithInfo::Reader* OlacMonolithInfo::getReader (int channelIndex) const noexcept
{
    return juce::isPositiveAndBelow (channelIndex, memoryReaders.size()) ? memoryReaders[(size_t) channelIndex].get() : nullptr;
}

std::unique_ptr<juce::AudioFormatReader> OlacMonolithInfo::createSubsectionReader (int sampleIndex, int channelIndex) const
{
    const auto* entry = getEntry (channelIndex, sampleIndex);

    if (entry == nullptr)
        return {};

    olac::OrvaLosslessAudioFormat format;
    // Opens the file anew instead of lending the mapped reader, so the caller owns what it gets.
    auto file = SafeDecoding::openAudio (format, checked::openFile (channelFiles[channelIndex]));

    if (file == nullptr)
        return {};

    // A rate of 0, as when the map has none, leaves the file's own.
    if (entry->sampleRate > 0.0)
        file->sampleRate = entry->sampleRate;

    // The offset is limited first, as the length may reach only from there to the end. In a file
    // of 1000 frames, offset 900 and length 300 become 900 and 100; offset 1200 becomes 1000 with
    // length 0.
    const auto offset = juce::jlimit<juce::int64> (0, file->lengthInSamples, entry->offset);
    const auto length = juce::jlimit<juce::int64> (0, file->lengthInSamples - offset, entry->length);
    // The last argument makes the new reader delete the one released to it.
    return std::make_unique<juce::AudioSubsectionReader> (file.release(), offset, length, true);
}

} // namespace orva
