/*
 * Runs up to two channels through a ladder filter each, in place. Parameters go to both filters at
 * once, so they stay alike whatever the channel count. The stored frequency and resonance serve
 * getParameter; they reach the filters only through setParameter.
 */
#pragma once

#include <array>
#include "dsp/ladder/MoogFilter.h"
#include "scripting/dsp/core/CoreModule.h"

namespace orva::ScriptingDsp
{

/** "moog": a resonant low-pass. It is fully open until a parameter is set. */
class MoogFilter : public CoreModule
{
public:
    enum Parameter { Frequency = 0, Resonance };

    MoogFilter() : CoreModule (2) {}

    void prepareToPlay (double sampleRate, int) override
    {
        // A rate of zero or less is ignored, and the filters keep their earlier setup.
        if (sampleRate > 0.0)
            for (auto& filter : filters)
                filter.prepare (sampleRate);
    }

    void reset() noexcept override
    {
        for (auto& filter : filters)
            filter.reset();
    }

    void processBlock (float** data, int numChannels, int numSamples) override
    {
        for (int i = 0; i < getNumUsed (numChannels); ++i)
            filters[static_cast<size_t> (i)].process (data[i], numSamples);
    }

    float getParameter (int index) const override
    {
        return index == Frequency ? frequency : index == Resonance ? resonance : index == 2 ? 0.0f : -1.0f;
    }

    void setParameter (int index, float newValue) override
    {
        for (auto& filter : filters)
        {
            // The cutoff is handed over as a fraction of 18522 Hz, so 9261 Hz becomes 0.5. The
            // divisor does not follow the sample rate.
            if (index == Frequency)
                filter.setCutoff ((frequency = newValue) / static_cast<float> (0.42 * 44100.0));
            else if (index == Resonance)
                filter.setResonance (resonance = newValue);
        }
    }

private:
    float frequency = 20000.0f, resonance = 0.5f;
    // The namespace is needed, as the bare name would mean this class.
    std::array<icstdsp::MoogFilter, 2> filters;
};

} // namespace orva::ScriptingDsp
