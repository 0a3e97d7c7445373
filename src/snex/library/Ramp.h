#pragma once

#include "snex/types/StructType.h"

namespace snex
{

/** A value that glides to a target in equal steps. Programs know it as "sfloat" or "sdouble", with the same memory. */
template <typename T>
struct _ramp
{
    void reset() noexcept;
    void set (T newTarget) noexcept;

    /** Takes a step. @returns the value before it */
    T advance() noexcept;
    T get() const noexcept              { return value; }

    /** Gives the ramps to come `1000 / first * second` steps. */
    void prepare (double first, double second) noexcept;

    T value = 0, targetValue = 0, delta = 0, stepDivider = 0;
    int numSteps = 0, stepsToDo = 0;

    /** The type as programs see it. Its functions have the code of these ones in place. */
    static jit::ComplexType::Ptr createComplexType (const juce::Identifier& name);
};

extern template struct _ramp<float>;
extern template struct _ramp<double>;

using sfloat = _ramp<float>;
using sdouble = _ramp<double>;

} // namespace snex
