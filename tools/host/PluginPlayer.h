#pragma once

#include "tests/support/player/RandomPlayer.h"
#include "tools/host/Plugin.h"

namespace host
{

/** Lets the random player play a plug-in. */
class PluginPlayer : public orva::test::PlayedInstrument
{
public:
    explicit PluginPlayer (juce::AudioPluginInstance& pluginToPlay) : plugin (pluginToPlay) {}

    ~PluginPlayer() override
    {
        plugin.releaseResources();
    }

    int numOutputs() const override
    {
        return plugin.getTotalNumOutputChannels();
    }

    void prepare (double sampleRate, int largestBlock) override
    {
        plugin.releaseResources();
        plugin.prepareToPlay (sampleRate, largestBlock);
    }

    void process (juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi) override
    {
        plugin.processBlock (buffer, midi);
    }

private:
    juce::AudioPluginInstance& plugin;
};

} // namespace host
