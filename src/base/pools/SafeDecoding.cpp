#include "base/pools/SafeDecoding.h"

#include "base/checked/CheckedInput.h"
#include "base/pools/PictureReaders.h"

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

juce::Image SafeDecoding::readImage (juce::InputStream& input)
{
    juce::MemoryBlock bytes;
    input.readIntoMemoryBlock (bytes);
    const auto begins = [&bytes] (const char* text) { return bytes.getSize() > 4 && std::memcmp (bytes.getData(), text, 4) == 0; };
    const auto read = begins ("\x89PNG") ? PictureReaders::readPng : begins ("GIF8") ? PictureReaders::readGif : PictureReaders::readJpeg;
    return read (bytes.getData(), bytes.getSize());
}

} // namespace orva
