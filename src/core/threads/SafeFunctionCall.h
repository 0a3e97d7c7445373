#pragma once

#include <functional>
#include <juce_core/juce_core.h>
#include "base/threads/WeakReference.h"

namespace orva
{

class Processor;

/** Thrown by deferred work to end the pass that it runs in. */
struct AbortSignal {};

/** Work on a module that is skipped when the module is gone or about to be deleted by then. */
class SafeFunctionCall
{
public:
    enum class Status
    {
        OK,
        cancelled,            ///< the function threw AbortSignal
        failed,               ///< it threw something else, mostly since memory has run out, and the user was told
        nullPointerCall,      ///< the module no longer exists
        processorWasDeleted   ///< the module waits for its deletion, or there was none
    };

    using Function = std::function<Status (Processor*)>;

    SafeFunctionCall() = default;
    SafeFunctionCall (Processor*, Function);

    Status call() const;

    /** Calls a function for a module that exists, or for none. Nothing that it throws gets any further. */
    static Status callNow (Processor*, const Function&);

    Processor* getProcessor() const noexcept    { return processor.get(); }

private:
    Function function;
    WeakReference<Processor> processor;
    bool hasProcessor = false;
    int state = 0;      // to which the work belongs
};

} // namespace orva
