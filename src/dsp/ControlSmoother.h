#pragma once

#include <algorithm>
#include <cmath>

namespace orva
{

/** One-pole low-pass for control values. Prepare it with the rate at which `next` is called. */
class ControlSmoother
{
public:
    void prepare (double callsPerSecond) noexcept
    {
        rate = callsPerSecond;
        updateCoefficient();
    }

    /** 0 turns the smoothing off. The value keeps its place. */
    void setTime (float newMilliseconds) noexcept
    {
        if (milliseconds != newMilliseconds)
        {
            milliseconds = newMilliseconds;
            updateCoefficient();
        }
    }

    void reset (float value) noexcept      { current = value; }

    float next (float target) noexcept
    {
        current += coefficient * (target - current);

        // A value that is no number would never let go.
        if (! std::isfinite (current))
            current = target;

        return current;
    }

    float getCurrent() const noexcept      { return current; }

    /** Moves towards the target over a row of values; small differences are jumped. */
    void fill (float* values, int numValues, float target) noexcept
    {
        for (int i = 0; i < numValues; ++i)
        {
            if (std::abs (target - current) <= 0.001f)
                return std::fill (values + i, values + numValues, current = target);

            values[i] = next (target);
        }
    }

private:
    void updateCoefficient() noexcept
    {
        const auto stepsPerCycle = rate * milliseconds * 0.001;
        coefficient = stepsPerCycle > 0.0 ? static_cast<float> (1.0 - std::exp (-6.283185307179586 / stepsPerCycle)) : 1.0f;
    }

    double rate = 0.0;
    float milliseconds = 0.0f, coefficient = 1.0f, current = 0.0f;
};

} // namespace orva
