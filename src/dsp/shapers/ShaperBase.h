#pragma once

namespace orva
{

/** A curve that bends a signal. It keeps nothing between calls, so the audio thread and displays may use it at once. */
class ShaperBase
{
public:
    virtual ~ShaperBase() = default;

    /** Shapes both channels in place. */
    virtual void processBlock (float* left, float* right, int numSamples) = 0;

    virtual float getSingleValue (float input) = 0;
};

/** Gives a class with a function `float shape (float) const` both operations. */
template <class Derived>
class ShaperWithFunction : public ShaperBase
{
public:
    void processBlock (float* left, float* right, int numSamples) override
    {
        for (auto* samples : { left, right })
            for (int i = 0; i < numSamples; ++i)
                samples[i] = static_cast<const Derived*> (this)->shape (samples[i]);
    }

    float getSingleValue (float input) override    { return static_cast<const Derived*> (this)->shape (input); }
};

} // namespace orva
