/*
 * Overwrites samples with huge, infinite or NaN values at random, separately for each channel and
 * block, and leaves blocks of more than two channels alone. It is active from the start, until
 * EnableGlitches is set to 0.5 or less. Setting any other index burns time in the calling thread.
 */
#pragma once

#include <limits>
#include <vector>
#include "scripting/dsp/core/CoreModule.h"

namespace orva::ScriptingDsp
{

/** "glitch_creator": writes what no signal may contain, now and then, and takes its time when told to. For authors who want to know what
    their instrument makes of it. */
class GlitchCreator : public CoreModule
{
public:
    enum Parameter { EnableGlitches = 0, SlowParameter };

    GlitchCreator() : CoreModule (names), table (8192) {}

    void prepareToPlay (double, int) override {}

    void processBlock (float** data, int numChannels, int numSamples) override
    {
        if (enabled && numChannels <= 2 && numSamples > 0)
            for (int i = 0; i < numChannels; ++i)
                damage (data[i], numSamples);
    }

    float getParameter (int) const override         { return -1.0f; }

    void setParameter (int index, float newValue) override
    {
        // The slow branch makes 100 passes over 8192 entries, 819200 sines. The table never
        // reaches the audio, and its entries stay within -1 and 1.
        if (index == EnableGlitches)
            enabled = newValue > 0.5f;
        else
            for (int pass = 0; pass < 100; ++pass)
                for (auto& entry : table)
                    entry = std::sin (entry + 2.0f) * random.nextFloat();
    }

private:
    static constexpr const char* names[] { "EnableGlitches", "SlowParameter" };

    void damage (float* samples, int numSamples)
    {
        const auto isDrawn = [this] { return random.nextFloat() > 0.992f; };
        const auto getHugeValue = [this] { return (random.nextFloat() * 2.0f - 1.0f) * std::numeric_limits<float>::max(); };

        // Each test draws anew with a chance of 0.8 %, and the first hit ends the chain. Together
        // they damage about 3.2 % of the blocks of a channel.
        if (isDrawn())          std::generate_n (samples, numSamples, getHugeValue);
        else if (isDrawn())     samples[0] = getHugeValue();
        else if (isDrawn())     samples[0] = std::numeric_limits<float>::infinity();
        else if (isDrawn())     samples[0] = std::numeric_limits<float>::quiet_NaN();
    }

    bool enabled = true;
    std::vector<float> table;
    juce::Random random;
};

} // namespace orva::ScriptingDsp
