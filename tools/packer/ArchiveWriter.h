#pragma once

#include "codec/OlacArchiver.h"

namespace orva::packer
{

/** Writes a sample archive that OlacArchiver extracts. All parts appear under their names when it is finished. */
class ArchiveWriter
{
public:
    /** The first part ends in ".or1". Parts grow to about `maxPartSize` bytes. Everything here throws std::runtime_error
        when the disk doesn't take the data. */
    ArchiveWriter (const juce::File& firstPart, juce::int64 maxPartSize, const juce::String& metadata);

    /** Adds a channel file: its name, the time that tells newer from older copies, and its audio as a FLAC file. */
    void addMonolith (const juce::String& name, juce::Time time, const juce::MemoryBlock& flacFile);

    void finish();

private:
    using Flag = olac::OlacArchiver::Flag;

    juce::File getPartFile (int partNumber) const;
    void beginPart();
    void endPart();

    void writeFlag (Flag flag);
    void writeText (Flag begin, const juce::String& text, Flag end);

    const juce::File firstPart;
    const juce::int64 maxPartSize;
    std::vector<std::unique_ptr<juce::TemporaryFile>> parts;
    std::unique_ptr<juce::FileOutputStream> output;
};

} // namespace orva::packer
