#pragma once

#include "base/events/OrvaEvent.h"

namespace scriptnode
{

/** The frequency of a note-on, in hertz. */
inline double getNoteFrequency (const orva::OrvaEvent& noteOn) noexcept
{
    return 440.0 * std::exp2 ((noteOn.getNoteNumberIncludingTransposeAmount() - 69) / 12.0) * noteOn.getPitchFactor();
}

} // namespace scriptnode
