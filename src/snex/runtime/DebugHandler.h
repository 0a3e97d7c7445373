#pragma once

#include <juce_core/juce_core.h>

namespace snex::jit
{

/** Gets what programs print and what the compiler has to tell. */
class DebugHandler
{
public:
    virtual ~DebugHandler() = default;
    virtual void logMessage (const juce::String&) = 0;

private:
    JUCE_DECLARE_WEAK_REFERENCEABLE (DebugHandler)
};

} // namespace snex::jit
