#pragma once

#include "base/variables/VarBits.h"

namespace orva
{

/** Makes the var void. Unlike its own destructor this frees nested arrays and objects one after the other: scripts build lists
    of any length, and the recursion of thousands of destructors would overflow the stack. */
void releaseVar (juce::var&) noexcept;

// These two run for every value that a script touches. What isn't a number leaves the fast path.
VarBits copyOtherBits (const juce::var&);
void releaseOtherBits (VarBits) noexcept;

/** The bits of a copy that somebody has to own: they are placed in a store, or given to releaseBits. */
inline VarBits copyBits (const juce::var& value)
{
    return isNumberType (bitsOf (value).type) ? bitsOf (value) : copyOtherBits (value);
}

inline void releaseBits (const VarBits& bits) noexcept
{
    if (bits.type != varTypes.none && ! isNumberType (bits.type))
        releaseOtherBits (bits);
}

} // namespace orva
