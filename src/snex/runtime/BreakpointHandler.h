#pragma once

#include <array>
#include <atomic>
#include <juce_events/juce_events.h>
#include "base/threads/WeakReference.h"
#include "snex/types/SymbolRecord.h"

namespace snex::jit
{

/** Halts compiled code at its breakpoints, and keeps the values that it has there. Active in the playground only. */
class BreakpointHandler final : private juce::AsyncUpdater
{
public:
    class Listener
    {
    public:
        virtual ~Listener() = default;

        /** Message thread. */
        virtual void breakpointsChanged (BreakpointHandler&, bool isRunning) = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    /** A variable and its value at the last breakpoint. Compiled code writes the value. */
    struct WatchEntry
    {
        SymbolRecord symbol;
        TypedValue value;
        int marker = 0;             /**< 1 for a variable of the class, 0 for a local one */
        bool flag = false, inUse = false;
    };

    ~BreakpointHandler() override       { cancelPendingUpdate(); }

    /** Finds the place of a variable's value, or null when the table is full. For whoever generates code. */
    TypedValue* watch (const SymbolRecord&, bool isOfClass);

    /** Halts the calling thread until somebody resumes or aborts. Compiled code comes here. */
    void pause();

    void resume();

    /** Makes all running code leave its functions. Wait for it, and call reset() then. */
    void abort()                        { abortFlag = true; }
    void reset();

    void addListener (Listener*);
    void removeListener (Listener*);

    std::atomic<bool> active { false };
    std::atomic<bool> running { true };     /**< false while a thread waits at a breakpoint */

    /** Code that was compiled while the handler was active leaves its function when this is set. */
    std::atomic<bool> abortFlag { false };

    std::array<WatchEntry, 128> entries;
    int numUsedEntries = 0;

    /** The line of the last breakpoint. Compiled code writes it. */
    int line = 0;

private:
    void handleAsyncUpdate() override;

    std::atomic<bool> resumeFlag { false };
    juce::Array<orva::WeakReference<Listener>> listeners;
};

} // namespace snex::jit
