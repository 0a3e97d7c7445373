#include "core/controller/HostBlockAdapter.h"

#include <juce_audio_processors/juce_audio_processors.h>
#include "core/controller/MainController.h"

namespace orva
{

HostBlockAdapter::HostBlockAdapter (MainController& c) : HostBlockAdapter (c, hostNeedsFixedBlocks()) {}

HostBlockAdapter::HostBlockAdapter (MainController& c, bool rendersFixedBlocks)
    : renderPart ([&c] (auto& audio, auto& midi, int offset) { c.renderBlock (audio, midi, offset); }), controller (c), usesFixedBlocks (rendersFixedBlocks)
{
}

bool HostBlockAdapter::hostNeedsFixedBlocks()
{
    return juce::PluginHostType().type == juce::PluginHostType::FruityLoops
           || juce::File::getSpecialLocation (juce::File::hostApplicationPath).getFullPathName().contains ("OsxFL");
}

void HostBlockAdapter::prepareHostBlocks (double sampleRate, int samplesPerBlock)
{
    workMidi.ensureSize (1024);
    gridPosition = 0;

    if (usesFixedBlocks && samplesPerBlock > largestHostBlock)
        prepareFixedBlocks (samplesPerBlock);

    controller.prepareForPlayback (sampleRate, usesFixedBlocks ? fixedBlockSize : juce::jmin (samplesPerBlock, largestSlice));
}

void HostBlockAdapter::processHostBlock (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi)
{
    if (usesFixedBlocks)
        processInFixedBlocks (audio, midi);
    else
        processInSlices (audio, midi);
}

//==============================================================================
/** Scripts and learned knobs act on a controller before the block is rendered that brings it. So the sound would change up to a whole
    block early, and at another time for each block size, if none began there. The grid keeps a flood of controllers cheap. */
int HostBlockAdapter::findEndOfSlice (const juce::MidiBuffer& midi, int start, int end) const noexcept
{
    for (auto message = midi.findNextSamplePosition (start); message != midi.cend(); ++message)
    {
        const auto [data, numBytes, position] = *message;
        const auto gridPoint = (gridPosition + position) / controllerGrid * controllerGrid - gridPosition;

        if (position >= end)
            break;

        if ((data[0] & 0xf0) == 0xb0 && gridPoint > start)
            return gridPoint;
    }

    return end;
}

void HostBlockAdapter::processInSlices (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi)
{
    const auto numSamples = audio.getNumSamples();
    const auto sliceSize = juce::jmin (largestSlice, controller.getHostBlockSize());

    if (sliceSize <= 0 || (numSamples <= sliceSize && findEndOfSlice (midi, 0, numSamples) == numSamples))
    {
        renderPart (audio, midi, 0);   // silent when unprepared
        gridPosition = (gridPosition + numSamples) % controllerGrid;
        return;
    }

    for (int start = 0, length = 0; start < numSamples; start += length)
    {
        length = findEndOfSlice (midi, start, juce::jmin (start + sliceSize, numSamples)) - start;
        juce::AudioBuffer<float> slice (audio.getArrayOfWritePointers(), audio.getNumChannels(), start, length);

        workMidi.clear();
        workMidi.addEvents (midi, start, length, -start);
        renderPart (slice, workMidi, start);
    }

    gridPosition = (gridPosition + numSamples) % controllerGrid;
    midi.clear();
}

//==============================================================================
void HostBlockAdapter::prepareFixedBlocks (int samplesPerBlock)
{
    largestHostBlock = samplesPerBlock;
    fixedBlockSize = juce::jmin (samplesPerBlock, largestFixedBlock);

    workBuffer.setSize (2, fixedBlockSize);
    gatheredMidi.clear();
    gatheredMidi.ensureSize (1024);
    laterMidi.ensureSize (1024);

    // One block of silence makes up for the samples that a block waits for.
    ready.setSize (2, 3 * samplesPerBlock);
    ready.clear();
    numGathered = 0;
    readPosition = 0;
    numReady = fixedBlockSize;

    if (auto* processor = controller.getAudioProcessor())
        processor->setLatencySamples (fixedBlockSize);
}

void HostBlockAdapter::processInFixedBlocks (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi)
{
    const auto numSamples = audio.getNumSamples();
    audio.clear();

    if (numSamples > largestHostBlock)
        return;

    gatheredMidi.addEvents (midi, 0, numSamples, numGathered);
    midi.clear();

    // The first block began before the host's present one.
    auto offset = -numGathered;

    for (numGathered += numSamples; numGathered >= fixedBlockSize; numGathered -= fixedBlockSize, offset += fixedBlockSize)
        renderFixedBlock (offset);

    const auto ringSize = ready.getNumSamples();

    for (int i = 0; i < juce::jmin (2, audio.getNumChannels()); ++i)
        for (int sample = 0; sample < numSamples; ++sample)
            audio.setSample (i, sample, ready.getSample (i, (readPosition + sample) % ringSize));

    readPosition = (readPosition + numSamples) % ringSize;
    numReady -= numSamples;
}

void HostBlockAdapter::renderFixedBlock (int offsetInHostBlock)
{
    workMidi.clear();
    workMidi.addEvents (gatheredMidi, 0, fixedBlockSize, 0);

    // Events of later blocks stay, and move up.
    laterMidi.clear();
    laterMidi.addEvents (gatheredMidi, fixedBlockSize, -1, -fixedBlockSize);
    gatheredMidi.swapWith (laterMidi);

    renderPart (workBuffer, workMidi, offsetInHostBlock);

    const auto ringSize = ready.getNumSamples();

    for (int i = 0; i < workBuffer.getNumChannels(); ++i)
        for (int sample = 0; sample < fixedBlockSize; ++sample)
            ready.setSample (i, (readPosition + numReady + sample) % ringSize, workBuffer.getSample (i, sample));

    numReady += fixedBlockSize;
}

} // namespace orva
