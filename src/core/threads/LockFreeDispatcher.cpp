#include "core/threads/LockFreeDispatcher.h"

#include "core/controller/MainController.h"

namespace orva
{

LockFreeDispatcher::LockFreeDispatcher (MainController& c) : mainController (c)
{
    startTimer (30);
}

LockFreeDispatcher::~LockFreeDispatcher()
{
    stopTimer();
    clearQueueWithoutCalling();
}

bool LockFreeDispatcher::isSuspended() const noexcept
{
    const auto& killState = mainController.getKillStateHandler();
    return killState.isAudioRunning() && killState.getState() >= KillStateHandler::State::Suspended;
}

bool LockFreeDispatcher::callOnMessageThread (Dispatchable* target, Dispatchable::Function function)
{
    using Thread = KillStateHandler::TargetThread;

    Job job { target, std::move (function) };
    const auto thread = mainController.getKillStateHandler().getCurrentThread();

    if (thread == Thread::MessageThread && ! isSuspended() && job.run() == Dispatchable::Status::OK)
        return true;

    jobs.push (std::move (job), thread == Thread::AudioThread);
    return false;
}

Dispatchable::Status LockFreeDispatcher::Job::run()
{
    if (target == nullptr)
        return Dispatchable::Status::OK;

    try
    {
        return function (target.get());
    }
    catch (const orva::AbortSignal&)
    {
        return Dispatchable::Status::cancelled;
    }
}

void LockFreeDispatcher::timerCallback()
{
    if (isSuspended())
        return;

    jobs.callForEveryElement ([] (Job& job)
    {
        return job.run() == Dispatchable::Status::cancelled ? QueueDrain::Stop : QueueDrain::Continue;
    });
}

void LockFreeDispatcher::clearQueueWithoutCalling()
{
    jobs.clear();
}

//==============================================================================
void LockFreeDispatcher::sendPresetLoadMessage()
{
    presetLoadListeners.call ([] (PresetLoadListener& l) { l.newPresetLoaded(); });
}

} // namespace orva
