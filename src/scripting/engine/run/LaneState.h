#pragma once

#include <atomic>
#include <vector>
#include "scripting/engine/lang/CodeLocation.h"
#include "scripting/engine/run/BorrowedVariables.h"

namespace orva::script
{

/** The state of a lane that runs scripts: who is inside, how long it may take and how deep it may go.

    Loops and calls report here, so that an endless script ends with an error instead of hanging the instance. */
class alignas (64) LaneState
{
public:
    /** Holds the lane for the calling thread; a thread may enter again from within a call. */
    class Entry
    {
    public:
        /** The audio thread never waits: when another thread is in its lane, it does not get in. */
        Entry (LaneState&, double secondsAllowed) noexcept;
        ~Entry() noexcept;

        bool isInside() const noexcept      { return inside; }
        bool isOutermost() const noexcept   { return outermost; }

    private:
        LaneState& state;
        bool inside = false, outermost = false;

        JUCE_DECLARE_NON_COPYABLE (Entry)
    };

    explicit LaneState (Lane l) : lane (l)      { suspendedVariables.reserve (256); }

    /** Once per loop iteration. Throws when the script has to stop. */
    void checkTime (const CodeLocation& location)
    {
        if (stopRequested.load (std::memory_order_relaxed) || --iterationsUntilClock <= 0)
            lookAtClock (location);
    }

    /** True when little is left of the thread's stack. */
    bool isStackExhausted() const noexcept
    {
        return reinterpret_cast<std::uintptr_t> (__builtin_frame_address (0)) < lowestStackAddress;
    }

    /** Once per call of a script function. Throws when calls are nested too deeply, or when the script has to stop. */
    void checkCall (const CodeLocation& location)
    {
        if (isStackExhausted())
            location.throwError ("Too many nested function calls");

        checkTime (location);
    }

    /** Any thread: whatever runs in the lane ends with an error, and nothing starts again. */
    void requestStop() noexcept             { stopRequested.store (true); }
    bool isStopRequested() const noexcept   { return stopRequested.load(); }

    /** Gives the running script more time. */
    void extendDeadline (double seconds) noexcept;

    bool isRunning() const noexcept         { return owner.load() != nullptr; }
    bool isRunningOnThisThread() const noexcept;

    //==============================================================================
    /** The frame of a new call. Frames are used again, so that calls stop allocating once they have run. */
    FunctionFrame::Ptr takeFrame();
    void giveBack (FunctionFrame::Ptr) noexcept;

    /** The variables of calls whose function was called again before they ended; see FunctionRun. */
    std::vector<VarBits> suspendedVariables;

    BorrowedVariables borrowed;

    const Lane lane;

private:
    bool tryToTake (juce::Thread::ThreadID) noexcept;
    void lookAtClock (const CodeLocation&);

    static constexpr int initialIterations = 64;

    // Looked at in every iteration.
    std::atomic<bool> stopRequested { false };
    int iterationsUntilClock = initialIterations;
    std::uintptr_t lowestStackAddress = 0;

    int iterationsPerLook = initialIterations;
    double lastLook = 0.0;
    std::atomic<double> deadline { 0.0 };
    std::atomic<juce::Thread::ThreadID> owner { nullptr };
    std::vector<FunctionFrame::Ptr> idleFrames;
};

} // namespace orva::script
