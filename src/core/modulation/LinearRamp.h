#pragma once

namespace orva
{

/** A value that reaches its target in a stated number of equal steps. A new target is approached from where the value
    stands. */
template <typename Type>
class LinearRamp
{
public:
    explicit LinearRamp (Type initial = Type()) noexcept : current (initial), target (initial) {}

    void jumpTo (Type value) noexcept
    {
        current = target = value;
        stepsLeft = 0;
    }

    void rampTo (Type newTarget, int numSteps) noexcept
    {
        if (numSteps <= 0)
            return jumpTo (newTarget);

        target = newTarget;
        stepsLeft = numSteps;
        step = (target - current) / static_cast<Type> (numSteps);
    }

    /** Goes to the target, unless it is on its way there: may be called with each block. */
    void follow (Type newTarget, int numSteps) noexcept
    {
        if (newTarget != target)
            rampTo (newTarget, numSteps);
    }

    /** Takes a step and returns the value after it. */
    Type next() noexcept
    {
        if (stepsLeft > 0)
            current = --stepsLeft > 0 ? current + step : target;

        return current;
    }

    /** Takes several steps at once. */
    Type advance (int numSteps) noexcept
    {
        if (numSteps < stepsLeft)
        {
            stepsLeft -= numSteps;
            current += step * static_cast<Type> (numSteps);
        }
        else if (stepsLeft > 0)
        {
            jumpTo (target);
        }

        return current;
    }

    bool isRamping() const noexcept     { return stepsLeft > 0; }
    int getStepsLeft() const noexcept   { return stepsLeft; }
    Type getCurrent() const noexcept    { return current; }
    Type getTarget() const noexcept     { return target; }

private:
    Type current, target, step = Type();
    int stepsLeft = 0;
};

} // namespace orva
