#pragma once

#include "core/modulation/LinearRamp.h"

namespace orva
{

/** A setting of a voice effect that glides: all voices of a range, which are rendered one after the other, hear the same glide. */
class RangeRamp
{
public:
    explicit RangeRamp (float initial = 0.0f) noexcept : ramp (initial), startValue (initial) {}

    void jumpTo (float value) noexcept
    {
        ramp.jumpTo (value);
        startValue = value;
        step = 0.0f;
    }

    /** Once for each range, before its voices. */
    void startRange (float target, int startSample, int numSamples, int glideLength) noexcept
    {
        ramp.follow (target, glideLength);

        start = startSample;
        startValue = ramp.getCurrent();
        step = numSamples > 0 ? (ramp.advance (numSamples) - startValue) / static_cast<float> (numSamples) : 0.0f;
    }

    float getValueAt (int sample) const noexcept    { return startValue + step * static_cast<float> (sample - start); }
    bool isMoving() const noexcept                  { return step != 0.0f; }

    /** Where the next range begins. */
    float getEndValue() const noexcept              { return ramp.getCurrent(); }

private:
    LinearRamp<float> ramp;
    int start = 0;
    float startValue, step = 0.0f;
};

} // namespace orva
