#include "tools/packer/ArchiveWriter.h"

#include "base/system/FileReplacement.h"

namespace orva::packer
{

using olac::OlacArchiver;

ArchiveWriter::ArchiveWriter (const juce::File& first, juce::int64 maxSize, const juce::String& metadata)
    : firstPart (first), maxPartSize (maxSize)
{
    constexpr auto smallestPart = 1024;

    if (! first.hasFileExtension ("or1") || maxSize < smallestPart)
        throw std::runtime_error ("An archive's first part ends in .or1, and its parts have 1024 bytes or more");

    beginPart();
    writeText (OlacArchiver::BeginMetadata, metadata, OlacArchiver::EndMetadata);
}

juce::File ArchiveWriter::getPartFile (int partNumber) const
{
    return firstPart.withFileExtension (".or" + juce::String (partNumber));
}

void ArchiveWriter::beginPart()
{
    parts.push_back (std::make_unique<juce::TemporaryFile> (getPartFile ((int) parts.size() + 1)));
    output = std::make_unique<juce::FileOutputStream> (parts.back()->getFile());
}

void ArchiveWriter::endPart()
{
    if (output->failedToOpen() || ! finishWriting (*output))
        throw std::runtime_error ("Can't write " + parts.back()->getTargetFile().getFullPathName().toStdString());

    output.reset();
}

void ArchiveWriter::writeFlag (Flag flag)
{
    output->writeInt (flag);
}

void ArchiveWriter::writeText (Flag begin, const juce::String& text, Flag end)
{
    writeFlag (begin);
    output->writeString (text);
    writeFlag (end);
}

void ArchiveWriter::addMonolith (const juce::String& name, juce::Time time, const juce::MemoryBlock& flacFile)
{
    writeText (OlacArchiver::BeginName, name, OlacArchiver::EndName);
    writeText (OlacArchiver::BeginTime, time.toISO8601 (true), OlacArchiver::EndTime);

    constexpr auto numBytesForFlags = 24;
    const auto total = (juce::int64) flacFile.getSize();

    // The first piece may be empty, when the part has no room left.
    auto beginFlag = OlacArchiver::BeginMonolith;

    for (juce::int64 position = 0;; beginFlag = OlacArchiver::ResumeMonolith)
    {
        const auto room = maxPartSize - output->getPosition() - numBytesForFlags;
        const auto length = std::clamp<juce::int64> (room, 0, total - position);

        writeFlag (OlacArchiver::BeginMonolithLength);
        output->writeInt64 (length);
        writeFlag (OlacArchiver::EndMonolithLength);
        writeFlag (beginFlag);
        juce::MemoryInputStream data (juce::addBytesToPointer (flacFile.getData(), position), (size_t) length, false);
        output->writeFromInputStream (data, -1);        // bit by bit: the system takes less than 2 GB at once
        position += length;

        if (position == total)
            break;

        writeFlag (OlacArchiver::SplitMonolith);
        endPart();
        beginPart();
    }

    writeFlag (OlacArchiver::EndMonolith);
}

void ArchiveWriter::finish()
{
    writeFlag (OlacArchiver::EndOfArchive);
    endPart();

    for (auto& part : parts)
        if (! part->overwriteTargetFileWithTemporary())
            throw std::runtime_error ("Can't write " + part->getTargetFile().getFullPathName().toStdString());

    // A shorter archive must not be followed by parts of an older one.
    for (auto next = (int) parts.size() + 1; getPartFile (next).deleteFile() && getPartFile (next + 1).exists(); ++next) {}
}

} // namespace orva::packer
