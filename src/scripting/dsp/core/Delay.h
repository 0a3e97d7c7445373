/*
 * Delays up to two channels, each through a line of its own, in place. The parameter index is
 * ignored: any index reads or sets the one delay time.
 */
#pragma once

#include <array>
#include "dsp/DelayLine.h"
#include "scripting/dsp/core/CoreModule.h"

namespace orva::ScriptingDsp
{

/** "delay": up to 65535 samples at 44.1 and 48 kHz; a new time is crossfaded in. */
class Delay : public CoreModule
{
public:
    Delay() : CoreModule (1) {}

    void prepareToPlay (double sampleRate, int) override
    {
        for (auto& line : lines)
            line.prepareToPlay (sampleRate);
    }

    void reset() noexcept override
    {
        for (auto& line : lines)
            line.clear();
    }

    void processBlock (float** data, int numChannels, int numSamples) override
    {
        for (int i = 0; i < getNumUsed (numChannels); ++i)
            lines[static_cast<size_t> (i)].processBlock (data[i], numSamples);
    }

    float getParameter (int) const override     { return time; }

    void setParameter (int, float numSamples) override
    {
        // Kept as it was given, so getParameter returns the script's number even if a line uses
        // another.
        time = numSamples;

        // Both lines are set, even in mono, so that they agree when a second channel appears.
        for (auto& line : lines)
            line.setDelayTimeSamples (numSamples);
    }

private:
    float time = 0.0f;
    // The lock type is JUCE's empty one, which gives no protection between threads.
    std::array<DelayLine<65536, juce::DummyCriticalSection>, 2> lines;
};

} // namespace orva::ScriptingDsp
