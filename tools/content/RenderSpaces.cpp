/*  render_spaces FOLDER

    Renders the impulse responses of rooms and loudspeakers as FLAC files, such as those in product/audio. */

#include "Spaces.h"

#include <juce_audio_formats/juce_audio_formats.h>
#include <iostream>

static bool writeFlac (const juce::File& file, const std::vector<Signal>& channels)
{
    file.deleteFile();
    auto stream = file.createOutputStream();

    if (stream == nullptr)
        return false;

    std::unique_ptr<juce::AudioFormatWriter> writer (juce::FlacAudioFormat().createWriterFor (
        stream.get(), contentSampleRate, (unsigned int) channels.size(), 16, {}, 8));

    if (writer == nullptr)
        return false;

    stream.release();
    const float* const pointers[] { channels[0].data(), channels[1].data() };
    return writer->writeFromFloatArrays (pointers, 2, (int) channels[0].size());
}

int main (int argc, char** argv)
{
    if (argc != 2)
    {
        std::cerr << "render_spaces FOLDER\n";
        return 2;
    }

    const auto folder = juce::File::getCurrentWorkingDirectory().getChildFile (juce::CharPointer_UTF8 (argv[1]));
    folder.createDirectory();

    for (const auto& impulse : renderSpaces())
    {
        float peak = 0.0f;

        for (const auto& channel : impulse.channels)
            for (auto x : channel)
                peak = std::max (peak, std::abs (x));

        if (peak >= 1.0f || ! writeFlac (folder.getChildFile (juce::String (impulse.name) + ".flac"), impulse.channels))
        {
            std::cerr << "Could not write " << impulse.name << " to " << folder.getFullPathName() << "\n";
            return 1;
        }

        std::cout << impulse.name << ": " << juce::String ((double) impulse.channels[0].size() / contentSampleRate, 2) << " s, peak " << juce::String (peak, 2) << "\n";
    }

    return 0;
}
