#pragma once

#include "dsp/AliasGuard.h"
#include "dsp/SineTable.h"
#include "nodes/NodeNames.h"

namespace scriptnode::core
{

/** Where one voice of an oscillator stands, in points of the sine table, how fast it goes, and how loud that may be. */
struct OscData
{
    void setFrequency (double hertz, double sampleRate) noexcept
    {
        increment = hertz / sampleRate * SineTable::size;
        updateStep();
    }

    void setMultiplier (double ratio) noexcept
    {
        multiplier = ratio;
        updateStep();
    }

    /** Begins a tone. */
    void restart() noexcept
    {
        phase = 0.0;
        guard.reset();
    }

    /** Calls function (sample, level) for each sample. */
    template <typename Function>
    void render (std::span<float> samples, Function&& function) noexcept
    {
        if (guard.isOpen (level))
        {
            for (auto& sample : samples)
                function (sample, 1.0f);
        }
        else
        {
            for (auto& sample : samples)
                function (sample, guard.next (level));
        }
    }

    /** Goes on by one sample and returns where it was. */
    double advance() noexcept
    {
        const auto position = phase;
        phase += step;

        if (phase >= SineTable::size)
            phase -= SineTable::size;

        return position;
    }

    /** By any number of points; what is no number starts the period again. */
    void movePhase (double points) noexcept
    {
        phase += points;

        if (! (phase >= 0.0 && phase < SineTable::size))
            phase = std::isfinite (phase) ? wrap (phase) : 0.0;
    }

    void skip (double numSamples) noexcept         { movePhase (numSamples * step); }

    double phase = 0.0, increment = 0.0, multiplier = 1.0;

private:
    /** Whole periods between two samples can't be heard, and without them the phase stays inside the table. */
    void updateStep() noexcept
    {
        const auto points = increment * multiplier;
        step = std::isfinite (points) ? wrap (points) : 0.0;
        level = std::isfinite (points) ? AliasGuard::getLevel (points / SineTable::size) : 0.0f;
    }

    static double wrap (double points) noexcept    { return points - SineTable::size * std::floor (points / SineTable::size); }

    double step = 0.0;
    AliasGuard guard;
    float level = 1.0f;
};

} // namespace scriptnode::core
