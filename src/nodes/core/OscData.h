#pragma once

#include "dsp/SineTable.h"
#include "nodes/NodeNames.h"

namespace scriptnode::core
{

/** Where one voice of an oscillator stands, in points of the sine table, and how fast it goes. */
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

    double phase = 0.0, increment = 0.0, multiplier = 1.0;

private:
    /** Whole periods between two samples can't be heard, and without them the phase stays inside the table. */
    void updateStep() noexcept
    {
        const auto points = increment * multiplier;
        step = std::isfinite (points) ? wrap (points) : 0.0;
    }

    static double wrap (double points) noexcept    { return points - SineTable::size * std::floor (points / SineTable::size); }

    double step = 0.0;
};

} // namespace scriptnode::core
