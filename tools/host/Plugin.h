#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

namespace host
{

using PluginPointer = std::unique_ptr<juce::AudioPluginInstance>;

/** The library in a .vst3 bundle: loads it once, creates instances of its first plug-in. */
class Plugin
{
public:
    /** Ends the program with a message when there is no plug-in in the file. */
    explicit Plugin (const juce::File& vst3);

    /** Ends the program with a message when it fails. */
    PluginPointer create (double sampleRate = 44100.0, int largestBlock = 512);

    const juce::PluginDescription& getDescription() const noexcept     { return description; }

private:
    juce::AudioPluginFormatManager formats;
    juce::PluginDescription description;
};

/** Finds a parameter by its name or its number. Ends the program with a message when there is none. */
juce::AudioProcessorParameter& findParameter (juce::AudioPluginInstance&, const juce::String& nameOrIndex);

} // namespace host
