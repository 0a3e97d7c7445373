#include "core/synth/SynthOutput.h"

#include "dsp/PanLaw.h"

namespace orva
{

void SynthOutput::setBalance (float newBalance) noexcept
{
    balance = newBalance;

    const auto gains = getPanGains (newBalance);
    leftBalanceGain = gains[0];
    rightBalanceGain = gains[1];
}

void SynthOutput::addChannel (const juce::AudioBuffer<float>& source, int channel, juce::AudioBuffer<float>& output, int destination, int numSamples)
{
    routes.add (output, destination, source, channel, gain * getBalanceGain (channel % 2 != 0), numSamples);
}

void SynthOutput::mixStereo (const juce::AudioBuffer<float>& source, juce::AudioBuffer<float>& output, int numSamples)
{
    for (int i = 0; i < 2; ++i)
        addChannel (source, i, output, i, numSamples);
}

void SynthOutput::mix (const juce::AudioBuffer<float>& source, juce::AudioBuffer<float>& output, int numSamples, RoutableProcessor::MatrixData& matrix)
{
    const auto numSources = juce::jmin (source.getNumChannels(), matrix.getNumSourceChannels());
    const auto numDestinations = juce::jmin (output.getNumChannels(), matrix.getNumDestinationChannels());

    for (int i = 0; i < numSources; ++i)
    {
        const auto destination = matrix.getConnection (i);
        addChannel (source, i, output, destination < numDestinations ? destination : -1, numSamples);
    }

    if (! matrix.meteringEnabled)
        return;

    for (int i = 0; i < numSources; ++i)
        matrix.sourceLevels[static_cast<size_t> (i)] = source.getMagnitude (i, 0, numSamples);

    for (int i = 0; i < numDestinations; ++i)
        matrix.destinationLevels[static_cast<size_t> (i)] = output.getMagnitude (i, 0, numSamples);
}

} // namespace orva
