#pragma once

#include <functional>
#include <juce_core/juce_core.h>
#include "base/threads/WeakReference.h"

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

    virtual ~Dispatchable() = default;

private:
    ORVA_WEAK_REFERENCEABLE
};

} // namespace orva
