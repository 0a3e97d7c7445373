#include "tools/host/Loudness.h"
#include "tools/host/commands/Commands.h"

#include <juce_audio_formats/juce_audio_formats.h>
#include <iostream>
#include <unistd.h>

namespace host
{

namespace
{
void writeWav (const juce::File& file, const juce::AudioBuffer<float>& audio, double sampleRate)
{
    juce::TemporaryFile temporary (file);
    auto stream = temporary.getFile().createOutputStream();
    juce::WavAudioFormat format;
    std::unique_ptr<juce::AudioFormatWriter> writer;

    if (stream != nullptr)
        writer.reset (format.createWriterFor (stream.get(), sampleRate, static_cast<unsigned int> (audio.getNumChannels()), 24, {}, 0));

    if (writer != nullptr)
        stream.release();

    if (writer == nullptr || ! writer->writeFromAudioSampleBuffer (audio, 0, audio.getNumSamples()))
        juce::ConsoleApplication::fail ("Could not write " + file.getFullPathName());

    writer.reset();

    if (! temporary.overwriteTargetFileWithTemporary())
        juce::ConsoleApplication::fail ("Could not write " + file.getFullPathName());
}

/** A line that fills up, on terminals only. */
std::function<void (double)> makeProgressBar()
{
    if (! isatty (STDERR_FILENO))
        return {};

    return [lastPercent = -1] (double done) mutable
    {
        constexpr int width = 50;
        const auto percent = static_cast<int> (100.0 * done);

        if (std::exchange (lastPercent, percent) == percent)
            return;

        const auto filled = juce::String::repeatedString ("#", percent * width / 100);
        std::cerr << "\r[" << filled.paddedRight ('.', width) << "] " << percent << "%" << (percent == 100 ? "\n" : "") << std::flush;
    };
}

/** A song with an unknown ending would otherwise be left out, and something else be played. */
void checkFileTypes (const Arguments& arguments)
{
    for (int i = 2; i < arguments.size(); ++i)
        if (! arguments[i].isOption() && ! arguments[i].resolveAsFile().hasFileExtension ("wav;mid;midi;state"))
            juce::ConsoleApplication::fail ("Neither a .wav, .mid nor .state file: " + arguments[i].text);
}

void printSummary (const Rendering& rendering, const juce::AudioBuffer<float>& output)
{
    const auto peak = output.getMagnitude (0, output.getNumSamples());

    std::cout << "Length    " << juce::String (rendering.getLength(), 1) << " s\n"
              << "Peak      " << (peak > 0.0f ? juce::String (juce::Decibels::gainToDecibels (peak, -200.0f), 1) + " dBFS" : juce::String ("silent")) << "\n"
              << "Loudness  " << juce::String (measureLoudness (output, rendering.sampleRate), 1) << " LUFS\n"
              << "Speed     " << juce::String (rendering.getLength() / rendering.secondsTaken, 1) << " times real time\n";
}
}

void renderToFile (Plugin& plugin, const Arguments& arguments)
{
    checkFileTypes (arguments);
    const auto file = findFile (arguments, ".wav");

    if (file == juce::File())
        juce::ConsoleApplication::fail ("Which .wav file shall it write?");

    auto settings = getRenderSettings (arguments);
    settings.progress = makeProgressBar();

    const auto instance = plugin.create (settings.sampleRate, settings.largestBlock);

    if (const auto state = findFile (arguments, ".state"); state != juce::File())
    {
        juce::MemoryBlock data;

        if (! state.loadFileAsData (data))
            juce::ConsoleApplication::fail ("Could not read " + state.getFullPathName());

        instance->setStateInformation (data.getData(), static_cast<int> (data.getSize()));
    }

    if (arguments.containsOption ("--program"))
    {
        const auto program = static_cast<int> (getNumber (arguments, "--program", 0));

        if (! juce::isPositiveAndBelow (program, instance->getNumPrograms()))
            juce::ConsoleApplication::fail ("There is no program " + juce::String (program));

        instance->setCurrentProgram (program);
    }

    const auto rendering = render (*instance, getSong (arguments), settings);
    const auto output = rendering.getFirstOutput();

    writeWav (file, arguments.containsOption ("--all-channels") ? rendering.audio : output, settings.sampleRate);
    printSummary (rendering, output);
}

} // namespace host
