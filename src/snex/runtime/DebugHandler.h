#pragma once

#include <juce_core/juce_core.h>
#include "base/threads/WeakReference.h"

namespace snex::jit
{

/** Gets what programs print and what the compiler has to tell. */
class DebugHandler
{
public:
    virtual ~DebugHandler() = default;
    virtual void logMessage (const juce::String&) = 0;

private:
    ORVA_WEAK_REFERENCEABLE
};

} // namespace snex::jit
