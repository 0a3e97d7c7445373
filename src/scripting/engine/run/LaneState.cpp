#include "scripting/engine/run/LaneState.h"

#include "base/threads/ThreadTime.h"

namespace orva::script
{

/** How much of the calling thread's stack scripts may use: audio threads belong to the host and may have little. */
static size_t getStackAllowance (Lane lane) noexcept
{
    return lane == Lane::audio ? 192 * 1024 : 2 * 1024 * 1024;
}

LaneState::Entry::Entry (LaneState& s, double secondsAllowed) noexcept : state (s)
{
    const auto thread = juce::Thread::getCurrentThreadId();

    if (state.owner.load (std::memory_order_relaxed) == thread)
    {
        inside = true;
        return;
    }

    inside = outermost = state.tryToTake (thread);

    if (inside)
    {
        const auto here = reinterpret_cast<std::uintptr_t> (__builtin_frame_address (0));
        state.lowestStackAddress = here - getStackAllowance (state.lane);
        state.lastLook = 0.0;       // short callbacks never look
        state.deadline.store (secondsAllowed, std::memory_order_relaxed);
        state.iterationsUntilClock = state.iterationsPerLook = initialIterations;
    }
}

LaneState::Entry::~Entry() noexcept
{
    if (outermost)
        state.owner.store (nullptr);
}

bool LaneState::tryToTake (juce::Thread::ThreadID thread) noexcept
{
    // Nobody should ever meet here: background threads hold the script lock.
    const auto numTries = lane == Lane::audio ? 1 : 10000;

    for (int i = 0; i < numTries && ! stopRequested.load(); ++i)
    {
        juce::Thread::ThreadID nobody = nullptr;

        if (owner.compare_exchange_strong (nobody, thread))
            return true;

        if (lane != Lane::audio)
            juce::Thread::sleep (1);
    }

    return false;
}

bool LaneState::isRunningOnThisThread() const noexcept
{
    return owner.load (std::memory_order_relaxed) == juce::Thread::getCurrentThreadId();
}

void LaneState::lookAtClock (const CodeLocation& location)
{
    if (stopRequested.load())
        location.throwError ("Execution was stopped");

    const auto time = getThreadSeconds();

    if (lastLook == 0.0)
        deadline.store (deadline.load() + (lastLook = time));

    if (time > deadline.load (std::memory_order_relaxed))
        location.throwError ("Execution timed out");

    // Looks about every millisecond, however long an iteration takes.
    const auto elapsed = time - std::exchange (lastLook, time);

    if (elapsed < 0.0005)
        iterationsPerLook = juce::jmin (iterationsPerLook * 2, 1 << 20);
    else if (elapsed > 0.002)
        iterationsPerLook = juce::jmax (iterationsPerLook / 4, 1);

    iterationsUntilClock = iterationsPerLook;
}

void LaneState::extendDeadline (double seconds) noexcept
{
    deadline.store (deadline.load() + juce::jmax (0.0, seconds));
}

//==============================================================================
FunctionFrame::Ptr LaneState::takeFrame()
{
    if (idleFrames.empty())
        return new FunctionFrame();

    auto frame = std::move (idleFrames.back());
    idleFrames.pop_back();
    return frame;
}

void LaneState::giveBack (FunctionFrame::Ptr frame) noexcept
{
    constexpr size_t maxIdle = 64;

    if (idleFrames.capacity() < maxIdle)
        idleFrames.reserve (maxIdle);

    if (frame->getReferenceCount() == 1 && idleFrames.size() < maxIdle)
        idleFrames.push_back (std::move (frame));
}

} // namespace orva::script
