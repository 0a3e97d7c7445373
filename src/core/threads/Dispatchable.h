#pragma once

#include <functional>
#include <juce_core/juce_core.h>

namespace orva
{

/** An object that the LockFreeDispatcher can run jobs on; its jobs are dropped once it is gone. */
class Dispatchable
{
public:
    enum class Status
    {
        OK,
        notExecuted,
        cancelled,   ///< the jobs behind this one wait for the next pass
        dropped
    };

    using Function = std::function<Status (Dispatchable*)>;

    Dispatchable()             { juce::WeakReference<Dispatchable> createMaster (this); }
    virtual ~Dispatchable()    = default;

private:
    JUCE_DECLARE_WEAK_REFERENCEABLE (Dispatchable)
};

} // namespace orva
