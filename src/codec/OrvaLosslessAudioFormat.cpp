#include "codec/OrvaLosslessAudioFormat.h"
#include "base/checked/CheckedInput.h"
#include "codec/OlacMemoryMappedAudioFormatReader.h"
#include "codec/OrvaLosslessAudioFormatWriter.h"

namespace olac
{

OrvaLosslessAudioFormat::OrvaLosslessAudioFormat()
    : juce::AudioFormat ("OLAC", juce::StringArray { ".olac", ".ch1", ".ch2", ".ch3", ".ch4", ".ch5" })
{
}

bool OrvaLosslessAudioFormat::canHandleFile (const juce::File& file)
{
    const auto extension = file.getFileExtension();
    return extension == ".olac" || extension.contains ("ch");
}

juce::Array<int> OrvaLosslessAudioFormat::getPossibleSampleRates()
{
    return { 11025, 22050, 32000, 44100, 48000, 88200, 96000 };
}

juce::Array<int> OrvaLosslessAudioFormat::getPossibleBitDepths()
{
    return { 16 };
}

juce::StringArray OrvaLosslessAudioFormat::getQualityOptions()
{
    return { "EncodeMode" };
}

juce::AudioFormatReader* OrvaLosslessAudioFormat::createReaderFor (juce::InputStream* source, bool)
{
    return source != nullptr ? new OrvaLosslessAudioFormatReader (source) : nullptr;
}

juce::MemoryMappedAudioFormatReader* OrvaLosslessAudioFormat::createMemoryMappedReader (const juce::File& file)
{
    return createMemoryMappedReader (orva::checked::openFile (file).release());
}

juce::MemoryMappedAudioFormatReader* OrvaLosslessAudioFormat::createMemoryMappedReader (juce::FileInputStream* source)
{
    if (source == nullptr)
        return nullptr;

    const auto file = source->getFile();
    const OrvaLosslessAudioFormatReader details (source);

    // A header that couldn't be read looks like that of the first format.
    if (source->getStatus().failed())
        return nullptr;

    return new OlacMemoryMappedAudioFormatReader (file, details);
}

juce::AudioFormatWriter* OrvaLosslessAudioFormat::createWriterFor (juce::OutputStream* output, double sampleRate, unsigned int numberOfChannels,
                                                                   int, const juce::StringPairArray&, int)
{
    if (output == nullptr || numberOfChannels < 1 || numberOfChannels > 2)
        return nullptr;

    return new OrvaLosslessAudioFormatWriter (output, sampleRate, (int) numberOfChannels);
}

} // namespace olac
