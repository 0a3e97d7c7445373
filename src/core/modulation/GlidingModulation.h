#pragma once

#include "core/modulation/LinearRamp.h"
#include "core/modulation/ModulationChainBuffer.h"

namespace orva
{

/** The modulation of a master effect, sample by sample. A constant value that jumps, as when a modulator is bypassed, glides. */
class GlidingModulation
{
public:
    /** The next value is taken at once. */
    void reset() noexcept                   { isNew = true; }

    void startBlock (const ModulationChainBuffer& chain, int numSamples, int glideLength) noexcept
    {
        values = chain.getCurrentValues();
        const auto target = values != nullptr ? values[numSamples - 1] : chain.getConstantValue();

        if (values != nullptr || std::exchange (isNew, false))
            ramp.jumpTo (target);
        else
            ramp.follow (target, glideLength);
    }

    bool isMoving() const noexcept          { return values != nullptr || ramp.isRamping(); }
    float getConstant() const noexcept      { return ramp.getCurrent(); }

    /** The value at a sample of the block. Ask for them in order, and tell how many samples have passed. */
    float getNext (int sample, int numSamplesPassed = 1) noexcept
    {
        return values != nullptr ? values[sample] : ramp.advance (numSamplesPassed);
    }

private:
    const float* values = nullptr;
    LinearRamp<float> ramp;
    bool isNew = true;
};

} // namespace orva
