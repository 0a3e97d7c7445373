#pragma once

#include "core/modulation/Modulation.h"

namespace orva
{

/** The raw value with which a modulator changes nothing: full volume, or the middle of what moves both ways. */
inline float getNeutralRawValue (const Modulation& modulation) noexcept
{
    if (modulation.getMode() == Modulation::GainMode)
        return 1.0f;

    return modulation.isBipolar() ? 0.5f : 0.0f;
}

} // namespace orva
