/*
 * Splits a stereo pair into its middle and half its difference, scales the difference by the width
 * and joins them again. Any other channel count passes unchanged.
 */
#pragma once

#include "scripting/dsp/core/CoreModule.h"

namespace orva::ScriptingDsp
{

/** "ms_encoder": makes a stereo signal wider or narrower. */
class MidSideEncoder : public CoreModule
{
public:
    MidSideEncoder() : CoreModule (names) {}

    void prepareToPlay (double, int) override {}

    void processBlock (float** data, int numChannels, int numSamples) override
    {
        for (int i = 0; i < numSamples && numChannels == 2; ++i)
        {
            // Both parts are worked out before either channel is overwritten. Left 1 and right 0
            // at width 2 give 1.5 and -0.5; width 1 restores the input and width 0 gives mono.
            const auto middle = 0.5f * (data[0][i] + data[1][i]);
            const auto side = 0.5f * (data[1][i] - data[0][i]) * width;
            data[0][i] = middle - side;
            data[1][i] = middle + side;
        }
    }

    float getParameter (int index) const override           { return index == 0 ? width : 0.0f; }

    void setParameter (int index, float newValue) override
    {
        if (index == 0)
            width = newValue;
    }

private:
    static constexpr const char* names[] { "Width" };

    float width = 1.0f;
};

} // namespace orva::ScriptingDsp
