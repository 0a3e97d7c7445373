#pragma once

#include "tests/support/player/RandomPlayer.h"
#include "tools/host/Plugin.h"

namespace host
{

/** Lets the random player play a plug-in, along with a song. */
class PluginPlayer : public orva::test::PlayedInstrument,
                     private juce::AudioPlayHead
{
public:
    explicit PluginPlayer (juce::AudioPluginInstance& pluginToPlay) : plugin (pluginToPlay)
    {
        plugin.setPlayHead (this);
    }

    ~PluginPlayer() override
    {
        plugin.releaseResources();
        plugin.setPlayHead (nullptr);
    }

    /** Any thread. The position is in quarter notes. */
    void setTempo (double beatsPerMinute)       { tempo = beatsPerMinute; }
    void jumpTo (double newPosition)            { position = newPosition; }
    void startOrStop()                          { isRunning = ! isRunning; }

    int numOutputs() const override
    {
        return plugin.getTotalNumOutputChannels();
    }

    void prepare (double sampleRate, int largestBlock) override
    {
        plugin.releaseResources();
        plugin.prepareToPlay (sampleRate, largestBlock);
        rate = sampleRate;
    }

    void process (juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi) override
    {
        plugin.processBlock (buffer, midi);

        if (isRunning)
            position = position + buffer.getNumSamples() / rate * tempo / 60.0;
    }

private:
    juce::Optional<PositionInfo> getPosition() const override
    {
        PositionInfo info;
        info.setBpm (tempo);
        info.setIsPlaying (isRunning);
        info.setPpqPosition (position);
        info.setTimeInSeconds (position * 60.0 / tempo);
        info.setTimeInSamples (static_cast<juce::int64> (position * 60.0 / tempo * rate));
        info.setTimeSignature (TimeSignature { 4, 4 });
        return info;
    }

    juce::AudioPluginInstance& plugin;
    double rate = 44100.0;
    std::atomic<double> tempo { 120.0 }, position { 0.0 };
    std::atomic<bool> isRunning { true };
};

} // namespace host
