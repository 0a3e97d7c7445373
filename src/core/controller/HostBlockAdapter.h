#pragma once

#include <functional>
#include <juce_audio_basics/juce_audio_basics.h>

namespace orva
{

class MainController;

/** Hands the host's blocks to the controller in sizes that it is prepared for.

    One host asks for a different number of samples each time. There the instrument always renders blocks of the same size,
    and is late by one of them. */
class HostBlockAdapter
{
public:
    explicit HostBlockAdapter (MainController&);

    /** For tests: as the host that needs blocks of one size, or as any other. */
    HostBlockAdapter (MainController&, bool rendersFixedBlocks);

    void prepareHostBlocks (double sampleRate, int samplesPerBlock);

    /** Audio thread: takes blocks of any length. */
    void processHostBlock (juce::AudioBuffer<float>&, juce::MidiBuffer&);

    /** Renders a part of the host's block. The plug-in does so in its own way. */
    std::function<void (juce::AudioBuffer<float>&, juce::MidiBuffer&, int offsetInHostBlock)> renderPart;

    /** The size of the blocks that are always the same, which is also the latency; 0 for most hosts. */
    int getFixedBlockSize() const noexcept    { return fixedBlockSize; }

private:
    static bool hostNeedsFixedBlocks();

    void processInSlices (juce::AudioBuffer<float>&, juce::MidiBuffer&);
    int findEndOfSlice (const juce::MidiBuffer&, int start, int end) const noexcept;
    void processInFixedBlocks (juce::AudioBuffer<float>&, juce::MidiBuffer&);
    void renderFixedBlock (int offsetInHostBlock);
    void prepareFixedBlocks (int samplesPerBlock);

    static constexpr int largestSlice = 512, largestFixedBlock = 256;

    /** Controllers may begin a slice at each multiple of this. */
    static constexpr int controllerGrid = 64;

    MainController& controller;
    const bool usesFixedBlocks;
    int largestHostBlock = 0, fixedBlockSize = 0;
    int gridPosition = 0;                                // of the host's block, since the last point of the grid

    juce::MidiBuffer workMidi, gatheredMidi, laterMidi;   // times of the gathered messages count from the next fixed block
    juce::AudioBuffer<float> workBuffer, ready;          // ready: a ring of rendered samples
    int numGathered = 0, readPosition = 0, numReady = 0;

    JUCE_DECLARE_NON_COPYABLE (HostBlockAdapter)
};

} // namespace orva
