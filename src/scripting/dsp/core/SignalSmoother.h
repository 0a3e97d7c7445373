/*
 * Sends up to two channels sample by sample through one smoother each and writes the result back.
 * The parameter index is ignored, as there is only the time.
 */
#pragma once

#include <array>
#include "dsp/ControlSmoother.h"
#include "scripting/dsp/core/CoreModule.h"

namespace orva::ScriptingDsp
{

/** "smoother": a gentle low-pass, with its time in milliseconds. */
class SignalSmoother : public CoreModule
{
public:
    SignalSmoother() : CoreModule (1) {}

    void prepareToPlay (double sampleRate, int) override
    {
        for (auto& smoother : smoothers)
            smoother.prepare (sampleRate);
    }

    void reset() noexcept override
    {
        // Starts again from silence, so the next signal rises from zero.
        for (auto& smoother : smoothers)
            smoother.reset (0.0f);
    }

    void processBlock (float** data, int numChannels, int numSamples) override
    {
        // A time of exactly zero switches the module off: the signal passes unchanged, and the
        // smoothers are not fed meanwhile.
        for (int channel = 0; channel < getNumUsed (numChannels) && time != 0.0f; ++channel)
            for (int i = 0; i < numSamples; ++i)
                data[channel][i] = smoothers[static_cast<size_t> (channel)].next (data[channel][i]);
    }

    float getParameter (int) const override     { return time; }

    void setParameter (int, float milliseconds) override
    {
        time = milliseconds;

        // Both get the same time, so the channels sound alike.
        for (auto& smoother : smoothers)
            smoother.setTime (time);
    }

private:
    float time = 0.0f;
    std::array<ControlSmoother, 2> smoothers;
};

} // namespace orva::ScriptingDsp
