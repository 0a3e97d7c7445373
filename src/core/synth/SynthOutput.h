#pragma once

#include "core/effects/ChannelRoutes.h"

namespace orva
{

/** The level and balance of a synthesiser, and the way of its channels into its parent's buffer.

    Settings come from any thread; the audio thread mixes. */
class SynthOutput
{
public:
    void prepare (double sampleRate) noexcept               { routes.prepare (sampleRate); }

    void setGain (float newGain) noexcept                   { gain = newGain; }
    void setBalance (float newBalance) noexcept;
    float getGain() const noexcept                          { return gain; }
    float getBalance() const noexcept                       { return balance; }
    float getBalanceGain (bool right) const noexcept        { return right ? rightBalanceGain : leftBalanceGain; }

    /** Adds the source's channels to the output, as the matrix says. */
    void mix (const juce::AudioBuffer<float>& source, juce::AudioBuffer<float>& output, int numSamples, RoutableProcessor::MatrixData&);

    /** Left on left and right on right */
    void mixStereo (const juce::AudioBuffer<float>& source, juce::AudioBuffer<float>& output, int numSamples);

private:
    void addChannel (const juce::AudioBuffer<float>& source, int channel, juce::AudioBuffer<float>& output, int destination, int numSamples);

    ChannelRoutes routes;
    std::atomic<float> gain { 0.25f }, balance { 0.0f };
    std::atomic<float> leftBalanceGain { 1.0f }, rightBalanceGain { 1.0f };
};

} // namespace orva
