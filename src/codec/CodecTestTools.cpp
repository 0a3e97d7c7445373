/*
 * Measures how fast an audio file is decoded and saves buffers as WAV files to listen to. The two
 * functions share no state: the first reports failure by throwing a juce::String, the second
 * returns silently.
 */
#include "codec/CodecTestTools.h"
#include <iostream>
#include <juce_audio_formats/juce_audio_formats.h>

namespace olac
{

void decodeBenchmark (juce::AudioBuffer<float>& result, const juce::File& file, double& speed)
{
    juce::MemoryBlock data;

    if (! file.existsAsFile() || ! file.loadFileAsData (data))
        throw juce::String ("File " + file.getFullPathName() + " does not exist");

    juce::AudioFormatManager formats;
    formats.registerBasicFormats();
    const std::unique_ptr<juce::AudioFormatReader> reader (formats.createReaderFor (std::make_unique<juce::MemoryInputStream> (data, false)));

    if (reader == nullptr)
        throw juce::String ("File " + file.getFileName() + " can not be opened");

    const auto numSamples = (int) reader->lengthInSamples;
    result.setSize ((int) reader->numChannels, numSamples);

    // The file is in memory and its reader exists by now, so neither disk access nor opening
    // counts. 441000 samples at 44100 Hz, decoded in 0.1 seconds, give a speed of 100.
    const auto start = juce::Time::getMillisecondCounterHiRes();
    reader->read (&result, 0, numSamples, 0, true, true);
    const auto seconds = (juce::Time::getMillisecondCounterHiRes() - start) / 1000.0;

    speed = numSamples / reader->sampleRate / seconds;
    std::cerr << "PCM Decoding Performance: " << juce::String (speed, 1) << "x realtime" << std::endl;
}

static juce::File getDumpFile (const juce::String& name)
{
    if (juce::File::isAbsolutePath (name))
        return name;

    const auto folder = juce::File::getSpecialLocation (juce::File::tempDirectory).getChildFile ("orva-dumps");
    return name.isNotEmpty() ? folder.getChildFile (name) : folder.getChildFile ("dump.wav").getNonexistentSibling (false);
}

void dumpToWavFile (const juce::AudioBuffer<float>& buffer, const juce::String& fileName)
{
    const auto file = getDumpFile (fileName);
    // A FileOutputStream appends to a file that exists, so the old one has to go first. create()
    // also makes missing parent folders.
    file.deleteFile();
    file.create();

    auto stream = std::make_unique<juce::FileOutputStream> (file);

    if (stream->failedToOpen())
        return;

    const std::unique_ptr<juce::AudioFormatWriter> writer (juce::WavAudioFormat().createWriterFor (stream.get(), 44100.0, (unsigned int) buffer.getNumChannels(), 16, {}, 0));

    if (writer == nullptr)
        return;

    // A writer that was created owns the stream and deletes it. Until then the unique_ptr must
    // keep it, since a failed createWriterFor leaves it to the caller.
    stream.release();
    writer->writeFromAudioSampleBuffer (buffer, 0, buffer.getNumSamples());
}

} // namespace olac
