/*
 * Multiplies one or two channels by a gain that follows its target sample by sample; more channels
 * pass unchanged. Fast mode uses a one-pole filter in this class, the other mode a ControlSmoother
 * with an adjustable time. Each keeps its own state and only the active one moves, so a switch
 * continues from where the other last stood.
 */
#pragma once

#include "dsp/ControlSmoother.h"
#include "scripting/dsp/core/CoreModule.h"

namespace orva::ScriptingDsp
{

/** "smoothed_gainer": a gain that never jumps. In fast mode it follows within about a hundred samples. */
class SmoothedGainer : public CoreModule
{
public:
    enum Parameter { Gain = 0, SmoothingTime, FastMode, TargetValue };

    SmoothedGainer() : CoreModule (names)
    {
        smoother.setTime (time);
        // Matches the initial gain, so slow mode starts at full level. fastGain starts at 0, and
        // fast mode fades in.
        smoother.reset (1.0f);
    }

    void prepareToPlay (double sampleRate, int) override    { smoother.prepare (sampleRate); }

    void processBlock (float** data, int numChannels, int numSamples) override
    {
        if (numChannels > 2)
            return;

        for (int i = 0; i < numSamples; ++i)
        {
            // Taken once per sample, outside the channel loop, so that both channels get the same
            // gain and the smoother does not run at double speed. The fast filter covers about 63
            // % of a change in 100 samples.
            const auto factor = fastMode ? (fastGain = 0.99f * fastGain + 0.01f * gain) : smoother.next (gain);

            for (int channel = 0; channel < numChannels; ++channel)
                data[channel][i] *= factor;
        }
    }

    float getParameter (int index) const override
    {
        switch (index)
        {
            case Gain:          return gain;
            case SmoothingTime: return time;
            case FastMode:      return fromBool (fastMode);
            // Reads where the slow smoother is now, not the gain it is heading for; fast mode does
            // not show here.
            case TargetValue:   return smoother.getCurrent();
            default:            return -1.0f;
        }
    }

    void setParameter (int index, float newValue) override
    {
        switch (index)
        {
            case Gain:          gain = newValue; break;
            case SmoothingTime: smoother.setTime (time = newValue); break;
            case FastMode:      fastMode = newValue > 0.5f; break;
            // Sets the slow smoother's state directly; from there it moves on towards gain.
            case TargetValue:   smoother.reset (newValue); break;
            default:            break;
        }
    }

private:
    static constexpr const char* names[] { "Gain", "SmoothingTime", "FastMode", "TargetValue" };

    float gain = 1.0f, time = 200.0f, fastGain = 0.0f;
    bool fastMode = true;
    ControlSmoother smoother;
};

} // namespace orva::ScriptingDsp
