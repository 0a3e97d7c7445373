#pragma once

#include "base/variables/VarBits.h"

namespace orva
{

/** Makes the var void. Unlike its own destructor this frees nested arrays and objects one after the other: scripts build lists
    of any length, and the recursion of thousands of destructors would overflow the stack. */
void releaseVar (juce::var&) noexcept;

/** The bits of a copy that somebody has to own: they are placed in a store, or given to releaseBits. */
inline VarBits copyBits (const juce::var& value)
{
    if (isPlain (value))
        return bitsOf (value);

    juce::var copy (value);
    return std::exchange (bitsOf (copy), { varTypes.none, { 0 } });
}

inline void releaseBits (VarBits bits) noexcept
{
    if (! isPlainType (bits.type))
        releaseVar (reinterpret_cast<juce::var&> (bits));
}

} // namespace orva
