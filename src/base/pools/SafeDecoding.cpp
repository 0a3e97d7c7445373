#include "base/pools/SafeDecoding.h"

#include "base/checked/CheckedInput.h"

#include <cmath>
#include <limits>

namespace orva
{

static std::unique_ptr<juce::AudioFormatReader> refuseImpossible (std::unique_ptr<juce::AudioFormatReader> reader)
{
    constexpr unsigned int mostChannels = 64;
    const auto isPossible = reader != nullptr && reader->numChannels <= mostChannels && reader->lengthInSamples >= 0 && std::isfinite (reader->sampleRate);
    return isPossible ? std::move (reader) : nullptr;
}

std::unique_ptr<juce::AudioFormatReader> SafeDecoding::openAudio (juce::AudioFormatManager& formats, std::unique_ptr<juce::InputStream> input)
{
    return input != nullptr ? refuseImpossible (std::unique_ptr<juce::AudioFormatReader> (formats.createReaderFor (std::move (input)))) : nullptr;
}

std::unique_ptr<juce::AudioFormatReader> SafeDecoding::openAudio (juce::AudioFormat& format, std::unique_ptr<juce::InputStream> input)
{
    return input != nullptr ? refuseImpossible (std::unique_ptr<juce::AudioFormatReader> (format.createReaderFor (input.release(), true))) : nullptr;
}

std::unique_ptr<juce::AudioFormatReader> SafeDecoding::openAudio (juce::AudioFormatManager& formats, const juce::File& file)
{
    for (auto* format : formats)
        if (format->canHandleFile (file))
            if (auto reader = openAudio (*format, checked::openFile (file)))
                return reader;

    return nullptr;
}

juce::int64 SafeDecoding::getNumSamples (const juce::AudioFormatReader& reader, juce::int64 numBytesInFile)
{
    const auto& format = reader.getFormatName();
    const auto bitsPerFrame = (juce::int64) reader.bitsPerSample * reader.numChannels;
    const auto isUncompressed = format.startsWith ("WAV") || format.startsWith ("AIFF");

    return isUncompressed && bitsPerFrame > 0 ? juce::jmin (reader.lengthInSamples, numBytesInFile * 8 / bitsPerFrame) : reader.lengthInSamples;
}

bool SafeDecoding::readAudio (juce::AudioFormatReader& reader, juce::int64 numBytesInFile, juce::AudioBuffer<float>& buffer)
{
    constexpr juce::int64 mostSamplesPerByte = 8192;    // digital silence in the best of the formats

    const auto numChannels = (juce::int64) reader.numChannels;
    const auto numSamples = getNumSamples (reader, numBytesInFile);

    if (numSamples < 0 || numSamples > std::numeric_limits<int>::max() || numChannels > 64
         || numSamples * numChannels > numBytesInFile * mostSamplesPerByte)
        return false;

    juce::AudioBuffer<float> decoded ((int) numChannels, (int) numSamples);
    reader.read (&decoded, 0, (int) numSamples, 0, true, true);
    buffer = std::move (decoded);
    return true;
}

/** The width times the height that the file declares, or 0 when its header is incomplete. */
static juce::int64 getNumPixels (const juce::uint8* data, size_t size)
{
    using Bytes = juce::ByteOrder;

    if (size >= 24 && memcmp (data, "\x89PNG", 4) == 0)
        return (juce::int64) Bytes::bigEndianInt (data + 16) * Bytes::bigEndianInt (data + 20);

    if (size >= 10 && memcmp (data, "GIF8", 4) == 0)
        return (juce::int64) Bytes::littleEndianShort (data + 6) * Bytes::littleEndianShort (data + 8);

    // JPEG: a chain of segments, marker and length each; one of the markers C0 to CF holds the size.
    for (size_t i = 2; i + 9 < size && data[i] == 0xff; i += 2 + Bytes::bigEndianShort (data + i + 2))
        if ((data[i + 1] & 0xf0) == 0xc0 && data[i + 1] != 0xc4 && data[i + 1] != 0xc8 && data[i + 1] != 0xcc)
            return (juce::int64) Bytes::bigEndianShort (data + i + 5) * Bytes::bigEndianShort (data + i + 7);

    return 0;
}

juce::Image SafeDecoding::readImage (juce::InputStream& input)
{
    constexpr juce::int64 mostPixels = 1 << 27;

    juce::MemoryBlock bytes;
    input.readIntoMemoryBlock (bytes);
    const auto numPixels = getNumPixels (static_cast<const juce::uint8*> (bytes.getData()), bytes.getSize());

    return numPixels > 0 && numPixels <= mostPixels ? juce::ImageFileFormat::loadFrom (bytes.getData(), bytes.getSize()) : juce::Image();
}

} // namespace orva
