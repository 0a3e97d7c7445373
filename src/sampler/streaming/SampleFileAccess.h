#pragma once

#include "base/system/DiskFile.h"
#include "codec/OlacSubSectionReader.h"
#include "sampler/streaming/OlacMonolithInfo.h"
#include "sampler/streaming/StreamingSamplerSoundPool.h"

namespace orva
{

/** Where a streaming sound comes from: an audio file of its own, or one sample of a monolith.
    It is used by one thread at a time, under the lock of its sound. */
class SampleFileAccess
{
public:
    /** A file of its own. A text that isn't an absolute path stands for a missing file. */
    SampleFileAccess (StreamingSamplerSoundPool&, const juce::String& path);

    /** A sample of a monolith. */
    SampleFileAccess (OlacMonolithInfo::Ptr, int channelIndex, int sampleIndex);

    ~SampleFileAccess();

    bool isMonolithic() const noexcept          { return monolith != nullptr; }
    OlacMonolithInfo* getMonolith() const       { return monolith.get(); }

    /** Tells the source, as it was when it was opened last, from all others. */
    juce::String getKey() const;

    /** The name for messages, without folders. */
    juce::String getFileName() const;

    /** The full path of a file, else the name. */
    juce::String getPathOrName() const;

    /** Does nothing when the source is open. False when it can't be opened. */
    bool open();
    void close();

    /** A reader of its own for work beside the streaming; null when the source can't be read. */
    std::unique_ptr<juce::AudioFormatReader> createReader() const;

    // Known once the source was open, and the same from then on:
    bool isStereo() const noexcept              { return stereo; }
    double getSampleRate() const noexcept       { return sampleRate; }
    int getLength() const noexcept              { return length; }

    /** Opens the source if needed. The buffer holds 16 bits for monoliths and floats for files. False, and silence, when the disk
        fails; the next read opens the file anew. What lies beyond the end is silent, too. */
    bool read (olac::SampleBuffer& target, int targetStart, int numSamples, int filePosition);

private:
    void openSectionOfMonolith();
    void openFile();
    std::unique_ptr<juce::AudioFormatReader> createReader (const DiskFile&, DiskFile::Stream*&) const;
    bool readFromFile (olac::SampleBuffer& target, int targetStart, int numSamples, int filePosition);

    StreamingSamplerSoundPool* const pool = nullptr;
    const juce::File file;
    const juce::String unresolvedName;

    const OlacMonolithInfo::Ptr monolith;
    const int monolithChannel = 0, monolithSampleIndex = -1;

    std::unique_ptr<olac::OlacSubSectionReader> section;
    std::unique_ptr<juce::AudioFormatReader> reader;
    DiskFile::Stream* stream = nullptr;     // the reader's
    FileVersion version;
    bool failed = false;                    // the disk was away, or failed, when the source was used last

    bool stereo = true;
    double sampleRate = 0.0;
    int length = 0;

    JUCE_DECLARE_NON_COPYABLE (SampleFileAccess)
};

} // namespace orva
