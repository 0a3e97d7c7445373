/*
 * Renders a plugin instance offline in blocks, for tests that examine its sound. Messages gather
 * at the start of a MIDI buffer, and the next call of play() hands them to its first block, so
 * keys are pressed or released before the stretch of time that they belong to. Channels 0 and 1
 * are returned, while the channels above them leave only their highest level.
 */
#pragma once

#include <thread>
#include "core/pools/FrontendHandler.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"

namespace orva::test
{

/** The product, played faster than it sounds. */
class Piano
{
public:
    explicit Piano (double rate = 44100.0) : sampleRate (rate)
    {
        // Comes first, so that the link is in place while the instance is being created.
        FrontendHandler::writeSampleFolderLink (juce::File (ORVA_SAMPLES));
        plugin = createFrontendProcessor();
    }

    /** Turns a knob by the name that hosts show. As when a host plays automation, the next block begins with it. */
    void turn (const juce::String& name, float position)
    {
        // The value is set on another thread, and join() makes sure that it has been set when this
        // returns.
        for (auto* parameter : plugin->getParameters())
            if (parameter->getName (100) == name)
                return std::thread ([=] { parameter->setValue (position); }).join();

        FAIL ("No parameter " << name);
    }

    /** Before what is played next. */
    void send (const juce::MidiMessage& message)        { midi.addEvent (message, 0); }
    void press (int key, int velocity)                  { send (juce::MidiMessage::noteOn (1, key, static_cast<juce::uint8> (velocity))); }
    void release (int key)                              { send (juce::MidiMessage::noteOff (1, key)); }

    /** The first output. */
    juce::AudioBuffer<float> play (double seconds)
    {
        constexpr int blockSize = 441;

        // The mode is set only here, before preparing, so a caller can change it after the first
        // call.
        if (! std::exchange (isPrepared, true))
        {
            plugin->setNonRealtime (true);
            plugin->prepareToPlay (sampleRate, blockSize);
        }

        // Rounded to whole blocks, which last 10 ms at 44100 Hz: 0.19 seconds give 19 blocks. Less
        // than half a block gives none, and the messages keep waiting.
        const auto numBlocks = juce::roundToInt (seconds * sampleRate / blockSize);
        juce::AudioBuffer<float> block (plugin->getTotalNumOutputChannels(), blockSize), result (2, blockSize * numBlocks);

        // Clearing after each block keeps a message from being played again in the next one.
        for (int i = 0; i < numBlocks; ++i, midi.clear())
        {
            plugin->processBlock (block, midi);

            for (int c = 0; c < 2; ++c)
                result.copyFrom (c, i * blockSize, block, c, 0, blockSize);

            for (int c = 2; c < block.getNumChannels(); ++c)
                peakOfSecondOutput = juce::jmax (peakOfSecondOutput, block.getMagnitude (c, 0, blockSize));
        }

        return result;
    }

    std::unique_ptr<FrontendProcessor> plugin;
    const double sampleRate;
    float peakOfSecondOutput = 0.0f;        // in all that was played

private:
    juce::MidiBuffer midi;
    bool isPrepared = false;
};

/** Adds what was played next. */
inline void append (juce::AudioBuffer<float>& recording, const juce::AudioBuffer<float>& next)
{
    const auto start = recording.getNumSamples();
    // The old length has to be read before this, and true keeps the samples recorded so far.
    recording.setSize (2, start + next.getNumSamples(), true);

    for (int c = 0; c < 2; ++c)
        recording.copyFrom (c, start, next, c, 0, next.getNumSamples());
}

} // namespace orva::test
