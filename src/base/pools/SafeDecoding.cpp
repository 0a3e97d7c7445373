#include "base/pools/SafeDecoding.h"

#include "base/checked/CheckedInput.h"
#include "base/pools/ChunkFilter.h"
#include "base/pools/PictureReaders.h"

#include <cmath>
#include <limits>
#include <map>

namespace orva
{

static bool isUncompressed (const juce::AudioFormatReader& reader)
{
    return reader.getFormatName().startsWith ("WAV") || reader.getFormatName().startsWith ("AIFF");
}

static std::unique_ptr<juce::AudioFormatReader> refuseImpossible (std::unique_ptr<juce::AudioFormatReader> reader)
{
    constexpr unsigned int mostChannels = 64, mostBits = 64;

    if (reader == nullptr || reader->numChannels > mostChannels || reader->bitsPerSample > mostBits || reader->lengthInSamples < 0 || ! std::isfinite (reader->sampleRate))
        return nullptr;

    // JUCE divides by the size of a frame.
    if (isUncompressed (*reader) && reader->lengthInSamples > 0 && reader->numChannels * reader->bitsPerSample < 8)
        return nullptr;

    // Whole recordings have thousands of markers, and the array looks for each name among all.
    auto& values = reader->metadataValues;
    std::map<juce::String, juce::String> texts;

    for (int i = 0; i < values.size(); ++i)
        if (const auto& text = values.getAllValues()[i]; text.isNotEmpty())
            texts[values.getAllKeys()[i]] = checked::toText (text.toRawUTF8(), text.getNumBytesAsUTF8());

    values.addMap (texts);
    return reader;
}

std::unique_ptr<juce::AudioFormatReader> SafeDecoding::openAudio (juce::AudioFormatManager& formats, std::unique_ptr<juce::InputStream> input)
{
    return input != nullptr ? refuseImpossible (std::unique_ptr<juce::AudioFormatReader> (formats.createReaderFor (hideHarmfulChunks (std::move (input))))) : nullptr;
}

std::unique_ptr<juce::AudioFormatReader> SafeDecoding::openAudio (juce::AudioFormat& format, std::unique_ptr<juce::InputStream> input)
{
    return input != nullptr ? refuseImpossible (std::unique_ptr<juce::AudioFormatReader> (format.createReaderFor (hideHarmfulChunks (std::move (input)).release(), true))) : nullptr;
}

juce::int64 SafeDecoding::getNumSamples (const juce::AudioFormatReader& reader, juce::int64 numBytesInFile)
{
    const auto bitsPerFrame = (juce::int64) reader.bitsPerSample * reader.numChannels;

    return isUncompressed (reader) && bitsPerFrame > 0 ? juce::jmin (reader.lengthInSamples, numBytesInFile * 8 / bitsPerFrame) : reader.lengthInSamples;
}

bool SafeDecoding::readAudio (juce::AudioFormatReader& reader, juce::int64 numBytesInFile, juce::AudioBuffer<float>& buffer)
{
    constexpr juce::int64 mostSamplesPerByte = 8192;    // digital silence in the best of the formats

    const auto numChannels = (juce::int64) reader.numChannels;
    const auto numSamples = getNumSamples (reader, numBytesInFile);

    if (numSamples < 0 || numSamples > std::numeric_limits<int>::max() || numChannels > 64
         || numSamples * numChannels > juce::jmin (numBytesInFile * mostSamplesPerByte, juce::jmax (mostPackedSamples, numBytesInFile)))
        return false;

    juce::AudioBuffer<float> decoded ((int) numChannels, (int) numSamples);
    reader.read (&decoded, 0, (int) numSamples, 0, true, true);
    buffer = std::move (decoded);
    return true;
}

bool SafeDecoding::readMidi (juce::InputStream& input, juce::MidiFile& file, juce::int64 mostBytes)
{
    juce::MemoryBlock bytes;
    file.clear();

    if (static_cast<juce::int64> (input.readIntoMemoryBlock (bytes, mostBytes + 1)) > mostBytes)
        return false;

    juce::MemoryInputStream whole (bytes, false);
    return file.readFrom (whole, false);
}

juce::Image SafeDecoding::readImage (juce::InputStream& input)
{
    juce::MemoryBlock bytes;
    input.readIntoMemoryBlock (bytes);
    const auto begins = [&bytes] (const char* text) { return bytes.getSize() > 4 && std::memcmp (bytes.getData(), text, 4) == 0; };
    const auto read = begins ("\x89PNG") ? PictureReaders::readPng : begins ("GIF8") ? PictureReaders::readGif : PictureReaders::readJpeg;
    return read (bytes.getData(), bytes.getSize());
}

} // namespace orva
