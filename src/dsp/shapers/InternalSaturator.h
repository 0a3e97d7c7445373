#pragma once

#include <algorithm>
#include <cmath>
#include "base/threads/Relaxed.h"
#include "dsp/shapers/ShaperBase.h"

namespace orva
{

/** A soft clipper from a straight line to a hard limit at full scale. */
class InternalSaturator : public ShaperWithFunction<InternalSaturator>
{
public:
    /** From 0 to 0.999. A negative amount expands. */
    void setAmount (float amount) noexcept    { hardness = getHardness (amount); }

    float shape (float x) const noexcept      { return saturate (x, hardness); }

    //==============================================================================
    static float getHardness (float amount) noexcept
    {
        const auto limited = std::min (amount, 0.999f);
        return 2.0f * limited / (1.0f - limited);
    }

    /** Without the lower limit a negative hardness would pass infinity on loud samples. */
    static float saturate (float x, float hardness) noexcept
    {
        return (1.0f + hardness) * x / std::max (0.001f, 1.0f + hardness * std::abs (x));
    }

private:
    Relaxed<float> hardness { 0.0f };
};

} // namespace orva
