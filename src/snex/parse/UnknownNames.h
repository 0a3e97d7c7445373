#pragma once

#include "snex/types/NamespacedIdentifier.h"

namespace snex::jit
{

/** Says what to write in place of a C++ name that the language doesn't have, such as "while" or "std::sin": a whole message, or nothing
    for other names. */
juce::String getMessageForCppName (const NamespacedIdentifier&);

} // namespace snex::jit
