#pragma once

#include "nodes/algorithm/VoiceData.h"

namespace scriptnode
{

/** A factor that moves evenly to its target. Each glide takes the same time, however far it goes. */
class GlidingGain
{
public:
    explicit GlidingGain (float initial) noexcept : current (initial), target (initial) {}

    /** Holds for what is left of a running glide, too. */
    void setTime (double seconds, double sampleRate) noexcept
    {
        const auto newLength = juce::jlimit (0.0, 1.0e9, std::floor (seconds * sampleRate));

        if (isGliding())
            start (juce::roundToInt (numLeft * newLength / length));

        length = static_cast<int> (newLength);
    }

    void glideTo (float newTarget) noexcept
    {
        if (std::exchange (target, newTarget) != newTarget)
            start (length);
    }

    void jumpTo (float newTarget) noexcept
    {
        target = newTarget;
        start (0);
    }

    float getTarget() const noexcept     { return target; }
    bool isGliding() const noexcept      { return numLeft > 0; }

    void applyTo (const ProcessData& block) noexcept
    {
        if (isGliding())
            glide (block);
        else
            block.multiply (target);
    }

private:
    void start (int numSamples) noexcept
    {
        numLeft = numSamples;

        if (isGliding())
            step = (target - current) / static_cast<float> (numLeft);
        else
            current = target;
    }

    /** Not inline: the short way has to be short. */
    [[gnu::noinline]] void glide (const ProcessData& block) noexcept
    {
        for (int i = 0; i < block.size; ++i)
        {
            numLeft = juce::jmax (0, numLeft - 1);
            current = isGliding() ? current + step : target;

            for (auto* channel : block.getChannels())
                channel[i] *= current;
        }
    }

    float current, target, step = 0.0f;
    int length = 0, numLeft = 0;
};

/** Voices that have such a `gain` each, all with the same time. */
template <typename Voice, int NV>
class GlidingVoices : public VoiceData<Voice, NV>
{
public:
    explicit GlidingVoices (double initialSeconds) noexcept : seconds (initialSeconds) {}

    void setMilliseconds (double newTime)
    {
        seconds = newTime * 0.001;

        for (auto& voice : this->getChanged())
            voice.gain.setTime (seconds, sampleRate);
    }

    /** Running glides end. */
    void prepare (const PrepareSpecs& specs)
    {
        sampleRate = specs.sampleRate;
        VoiceData<Voice, NV>::prepare (specs);

        for (auto& voice : this->getAll())
        {
            voice.gain.setTime (seconds, sampleRate);
            voice.gain.jumpTo (voice.gain.getTarget());
        }
    }

private:
    double seconds, sampleRate = 0.0;
};

} // namespace scriptnode
