#include "sampler/streaming/SampleFileAccess.h"
#include "base/pools/SafeDecoding.h"

namespace orva
{

/** What formats look for when they open a file. */
static constexpr int bytesOfHead = 1 << 15;

SampleFileAccess::SampleFileAccess (StreamingSamplerSoundPool& p, const juce::String& path)
    : pool (&p),
      file (juce::File::isAbsolutePath (path) ? juce::File (path) : juce::File()),
      unresolvedName (juce::File::isAbsolutePath (path) ? juce::String() : path)
{
}

SampleFileAccess::SampleFileAccess (OlacMonolithInfo::Ptr info, int channelIndex, int sampleIndex)
    : monolith (info),
      monolithChannel (channelIndex),
      monolithSampleIndex (sampleIndex)
{
}

SampleFileAccess::~SampleFileAccess()
{
    close();
}

juce::String SampleFileAccess::getKey() const
{
    return isMonolithic() ? monolith->getSampleKey (monolithChannel, monolithSampleIndex)
                          : file.getFullPathName() + "|" + juce::String (version.getHash());
}

juce::String SampleFileAccess::getFileName() const
{
    if (isMonolithic())
    {
        const auto* entry = monolith->getEntry (monolithChannel, monolithSampleIndex);
        return entry != nullptr ? entry->fileName : juce::String();
    }

    return unresolvedName.isNotEmpty() ? unresolvedName.fromLastOccurrenceOf ("\\", false, false) : file.getFileName();
}

juce::String SampleFileAccess::getPathOrName() const
{
    return file != juce::File() ? file.getFullPathName() : getFileName();
}

bool SampleFileAccess::open()
{
    failed = false;

    if (section == nullptr && reader == nullptr)
    {
        if (isMonolithic())
            openSectionOfMonolith();
        else
            openFile();
    }

    return section != nullptr || reader != nullptr;
}

void SampleFileAccess::openSectionOfMonolith()
{
    const auto* entry = monolith->getEntry (monolithChannel, monolithSampleIndex);
    auto* channelFile = monolith->getReader (monolithChannel);

    if (entry == nullptr || channelFile == nullptr)
        return;

    section = std::make_unique<olac::OlacSubSectionReader> (*channelFile, entry->offset, entry->length);
    stereo = section->numChannels > 1;
    sampleRate = entry->sampleRate > 0.0 ? entry->sampleRate : section->sampleRate;
    length = (int) juce::jmin<juce::int64> (section->lengthInSamples, std::numeric_limits<int>::max());
}

std::unique_ptr<juce::AudioFormatReader> SampleFileAccess::createReader() const
{
    if (isMonolithic())
        return monolith->createSubsectionReader (monolithSampleIndex, monolithChannel);

    DiskFile::Stream* unused = nullptr;
    return createReader (DiskFile (file), unused);
}

/** Several formats may fit the name of the file. */
std::unique_ptr<juce::AudioFormatReader> SampleFileAccess::createReader (const DiskFile& opened, DiskFile::Stream*& input) const
{
    for (auto* format : pool->audioFormats)
        if (auto next = format->canHandleFile (file) ? opened.createStream (bytesOfHead) : nullptr)
        {
            input = next.get();

            if (auto result = SafeDecoding::openAudio (*format, std::move (next)))
                return result;
        }

    return nullptr;
}

void SampleFileAccess::openFile()
{
    const DiskFile disk (file);
    DiskFile::Stream* input = nullptr;
    auto opened = createReader (disk, input);
    version = disk.getVersion();
    failed = disk.hasStopped() || ! version.exists();

    if (failed || opened == nullptr || opened->numChannels == 0 || opened->sampleRate <= 0.0)
        return;

    if (sampleRate <= 0.0)
    {
        stereo = opened->numChannels > 1;
        sampleRate = opened->sampleRate;
        length = (int) juce::jlimit<juce::int64> (0, std::numeric_limits<int>::max(), SafeDecoding::getNumSamples (*opened, version.size));
    }
    else if (stereo != (opened->numChannels > 1))
    {
        return;     // the file was replaced, while voices rely on what it was
    }

    reader = std::move (opened);
    stream = input;
    pool->increaseNumOpenFileHandles();
}

void SampleFileAccess::close()
{
    section = nullptr;

    if (reader != nullptr)
    {
        reader = nullptr;
        stream = nullptr;
        pool->decreaseNumOpenFileHandles();
    }
}

bool SampleFileAccess::read (olac::SampleBuffer& target, int targetStart, int numSamples, int filePosition)
{
    if (numSamples <= 0)
        return true;

    if (! open())
    {
        target.clear (targetStart, numSamples);
    }
    else if (section == nullptr)
    {
        if (! readFromFile (target, targetStart, numSamples, filePosition))
            target.clear (targetStart, numSamples);
    }
    else
    {
        try
        {
            section->readIntoBuffer (target, targetStart, numSamples, filePosition);
        }
        catch (const olac::ReadError&)
        {
            failed = true;
            target.clear (targetStart, numSamples);
        }
    }

    return ! failed;
}

bool SampleFileAccess::readFromFile (olac::SampleBuffer& target, int targetStart, int numSamples, int filePosition)
{
    // Samples that aren't compressed lie in one piece.
    if (const auto format = reader->getFormatName(); format.startsWith ("WAV") || format.startsWith ("AIFF"))
        stream->setBytesOfQuestion ((juce::int64) numSamples * reader->numChannels * reader->bitsPerSample / 8);

    const auto wasRead = reader->read (&target.getFloatStorage(), targetStart, numSamples, filePosition, true, true);
    stream->setBytesOfQuestion (bytesOfHead);
    failed = stream->hasStopped();

    if (failed)
        close();

    return wasRead && ! failed;
}

} // namespace orva
