#pragma once

#include "codec/OlacMemoryMappedAudioFormatReader.h"
#include "codec/OrvaLosslessAudioFormat.h"
#include "sampler/streaming/SampleLoadingError.h"

namespace orva
{

/** The channel files of one monolith, mapped into memory, and where each sample of its map lies in them.

    Shared by every sound and sampler that plays from it, and never changed once it is built. A sample is found by its
    channel file (the microphone position, or the file that holds it in a split map) and its index in the map that it was
    built from, which `findSample` knows for every map. */
class OlacMonolithInfo : public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<OlacMonolithInfo>;

    struct SampleEntry
    {
        double sampleRate = 0.0;
        juce::int64 length = 0, offset = 0;     // in frames of the channel file
        juce::String fileName;
    };

    static constexpr int maxNumChannelFiles = 8;

    /** Throws a SampleLoadingError when the map or a file can't be used. */
    OlacMonolithInfo (const juce::ValueTree& sampleMap, const juce::Array<juce::File>& channelFiles);

    /** How many channel files a sample map asks for. */
    static int getNumChannelFiles (const juce::ValueTree& sampleMap);

    /** Throws a SampleLoadingError when the file isn't whole, or not the one that the map was made with. */
    using Reader = olac::OlacMemoryMappedAudioFormatReader;
    static std::unique_ptr<Reader> openChannelFile (const juce::ValueTree& sampleMap, int channelIndex, const juce::File&);

    /** The monolith reference that the first file's name stands for. */
    const juce::String& getId() const noexcept      { return id; }
    bool hasReference (const juce::String& monolithReference) const;

    /** False when a channel file was moved, deleted or replaced after it was opened. */
    bool isUpToDate() const;

    /** The index of the sample that lies where a node of a sample map says; -1 when there is none. */
    int findSample (const juce::ValueTree& sampleNode) const;

    /** Whether it holds all that a map plays. Maps with the same reference, or an edited one, may differ. */
    bool hasSamplesOf (const juce::ValueTree& sampleMap) const;

    /** Null when there is no such sample. */
    const SampleEntry* getEntry (int channelIndex, int sampleIndex) const noexcept;

    /** The same text in all instances that play this sample of the same file, and in no other. */
    juce::String getSampleKey (int channelIndex, int sampleIndex) const;

    /** Null when there is no such file. Any thread may read from it. */
    Reader* getReader (int channelIndex) const noexcept;

    /** A reader of one sample with a file stream of its own, for work beside the streaming; null when there is none. */
    std::unique_ptr<juce::AudioFormatReader> createSubsectionReader (int sampleIndex, int channelIndex) const;

private:
    void readSampleTables (const juce::ValueTree& sampleMap);
    void addSample (const juce::ValueTree& sample);

    const juce::String id;
    const juce::Array<juce::File> channelFiles;
    juce::Array<juce::Time> modificationTimes;
    std::vector<std::vector<SampleEntry>> sampleTables;     // one per channel file
    std::vector<std::unique_ptr<Reader>> memoryReaders;
};

} // namespace orva
