#pragma once

#include "core/modulation/LinearRamp.h"
#include "nodes/algorithm/VoiceData.h"

namespace scriptnode
{

/** A factor that moves evenly to its target. Each glide takes the same time, however far it goes. */
class GlidingGain
{
public:
    explicit GlidingGain (float initial) noexcept : gain (initial) {}

    /** Holds for what is left of a running glide, too. */
    void setTime (double seconds, double sampleRate) noexcept
    {
        const auto newLength = juce::jlimit (0.0, 1.0e9, std::floor (seconds * sampleRate));

        if (isGliding())
            gain.rampTo (gain.getTarget(), juce::roundToInt (gain.getStepsLeft() * newLength / length));

        length = static_cast<int> (newLength);
    }

    void glideTo (float target) noexcept    { gain.follow (target, length); }
    void jumpTo (float target) noexcept     { gain.jumpTo (target); }

    float getTarget() const noexcept        { return gain.getTarget(); }
    bool isGliding() const noexcept         { return gain.isRamping(); }

    void applyTo (const ProcessData& block) noexcept
    {
        if (isGliding())
            glide (block);
        else
            block.multiply (gain.getTarget());
    }

private:
    /** Not inline: the short way has to be short. */
    [[gnu::noinline]] void glide (const ProcessData& block) noexcept
    {
        for (int i = 0; i < block.size; ++i)
        {
            const auto present = gain.next();

            for (auto* channel : block.getChannels())
                channel[i] *= present;
        }
    }

    orva::LinearRamp<float> gain;
    int length = 0;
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
