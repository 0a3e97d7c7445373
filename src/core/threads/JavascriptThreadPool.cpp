#include "core/threads/JavascriptThreadPool.h"

#include <thread>
#include "core/controller/CodeHandler.h"
#include "core/controller/MainController.h"
#include "core/threads/LockFreeDispatcher.h"
#include "core/threads/LockHelpers.h"

namespace orva
{

using Kind = JavascriptThreadPool::Task::Kind;
using TargetThread = KillStateHandler::TargetThread;

static constexpr int longestWaitForVoices = 1000;

/** Notes what the scripting thread is doing; other threads that run a task leave it alone. */
struct JavascriptThreadPool::ScopedTaskKind
{
    ScopedTaskKind (JavascriptThreadPool& p, Kind kind) : pool (p), isPoolThread (juce::Thread::getCurrentThreadId() == p.getThreadId())
    {
        if (isPoolThread)
            previous = std::exchange (pool.currentTaskKind, kind);
    }

    ~ScopedTaskKind()
    {
        if (isPoolThread)
            pool.currentTaskKind = previous;
    }

    JavascriptThreadPool& pool;
    const bool isPoolThread;
    std::optional<Kind> previous;
};

//==============================================================================
JavascriptThreadPool::Task::Task (Kind k, ScriptTaskTarget* t, Function f) : kind (k), target (t), function (std::move (f)) {}

juce::Result JavascriptThreadPool::Task::runWithResult (JavascriptThreadPool& pool) const
{
    if (pool.threadShouldExit())
        return juce::Result::fail ("Aborted");

    if (function == nullptr)
        return juce::Result::fail ("invalid function");

    try
    {
        // Script modules are deleted with this lock held.
        const LockHelpers::SafeLock lock (pool.getController(), LockHelpers::Type::ScriptLock);

        if (target == nullptr)
            return juce::Result::fail ("Processor deleted");

        const ScopedTaskKind running (pool, kind);
        return function (target.get());
    }
    catch (const juce::Result& result)
    {
        return result;
    }
    catch (const juce::String& text)
    {
        return juce::Result::fail (text);   // an empty text becomes "Unknown Error"
    }
    catch (const std::exception& e)
    {
        return juce::Result::fail (e.what());
    }
    catch (const LockHelpers::BadLockException&)
    {
        return juce::Result::fail ("Script task started while a lock was held");
    }
}

//==============================================================================
JavascriptThreadPool::JavascriptThreadPool (MainController* controller)
    : juce::Thread ("Javascript Thread"), ControlledObject (controller)
{
    startThread (Priority::high);
}

JavascriptThreadPool::~JavascriptThreadPool()
{
    // Killing a thread would leave its locks taken for ever, so a script that doesn't end is waited for.
    signalThreadShouldExit();
    wakeUp.wake();
    waitForThreadToExit (-1);
}

void JavascriptThreadPool::stop()
{
    signalThreadShouldExit();
    wakeUp.wake();

    if (! waitForThreadToExit (1000))
        return;   // it still reads the queues; they are dropped with the pool

    compilationQueue.clear();
    highPriorityQueue.clear();
    lowPriorityQueue.clear();
    nextCallbacks.clear();
    deferredPanels.clear();
}

//==============================================================================
void JavascriptThreadPool::addJob (Kind kind, ScriptTaskTarget* target, const Task::Function& function)
{
    const auto& killState = getController()->getKillStateHandler();

    switch (killState.getCurrentThread())
    {
        case TargetThread::SampleLoadingThread:
            if (kind == Kind::LowPriorityCallback)
                enqueueTask (kind, target, function);
            else if (const auto result = Task (kind, target, function).runWithResult (*this); result.failed())
                getController()->getCodeHandler().writeToConsole (result.getErrorMessage(), 1, target != nullptr ? target->getTaskProcessor() : nullptr);

            return;

        case TargetThread::ScriptingThread:
            if (kind == Kind::LowPriorityCallback && kind != currentTaskKind)
                enqueueTask (kind, target, function);
            else
                Task (kind, target, function).runWithResult (*this);

            return;

        case TargetThread::MessageThread:
            if (! killState.isAudioRunning() && runIfFree ({ kind, target, function }))
                return;

            break;

        case TargetThread::AudioThread:
        case TargetThread::Free:
            break;
    }

    enqueueTask (kind, target, function);
}

/** The newest callback of something that moves. */
struct JavascriptThreadPool::Movement
{
    /** False when the last one runs already. What is replaced dies with the argument, outside of the lock. */
    bool replace (Task::Function& newer)
    {
        const juce::SpinLock::ScopedLockType sl (lock);

        if (newest != nullptr)
            newest.swap (newer);

        return newest != nullptr;
    }

    Task::Function take()
    {
        const juce::SpinLock::ScopedLockType sl (lock);
        return std::exchange (newest, nullptr);
    }

    const Moving moving;
    const juce::uint32 task;
    Task::Function newest;
    juce::SpinLock lock;
};

void JavascriptThreadPool::addMovement (Moving moving, ScriptTaskTarget* target, const Task::Function& function)
{
    auto newest = function;

    // Behind any other task, such as a click, it has to wait for its turn.
    if (const auto last = lastMovement.lock(); last != nullptr && last->moving == moving && last->task == lastUrgentTask && last->replace (newest))
        return;

    const std::shared_ptr<Movement> movement (new Movement { moving, lastUrgentTask + 1, std::move (newest), {} });
    lastMovement = movement;
    addJob (Kind::HighPriorityCallback, target, [movement] (ScriptTaskTarget* t) { return movement->take() (t); });
}

/** Runs the task on the message thread. No busy script may hold that up: then the task waits, and so do those that come after it. */
bool JavascriptThreadPool::runIfFree (const Task& task)
{
    constexpr auto longestWait = 0.1;

    if (task.getKind() == Kind::Compilation)
    {
        task.runWithResult (*this);
        return true;
    }

    if (numUrgentTasks > 0)
        return false;

    const LockHelpers::TryLock lock (*getController(), LockHelpers::Type::ScriptLock, longestWait);

    if (lock.isLocked())
        task.runWithResult (*this);

    return lock.isLocked();
}

void JavascriptThreadPool::addDeferredPaintJob (DeferredRepaintTarget* panel)
{
    const auto isOnAudioThread = getController()->getKillStateHandler().isOnAudioThread();
    deferredPanels.push (panel, isOnAudioThread);
    wakeUp.wake();
}

void JavascriptThreadPool::enqueueTask (Kind kind, ScriptTaskTarget* target, const Task::Function& function)
{
    const auto isOnAudioThread = getController()->getKillStateHandler().isOnAudioThread();
    Task task (kind, target, function);

    if (kind != Kind::LowPriorityCallback)
    {
        ++numUrgentTasks;
        ++lastUrgentTask;
    }

    if (kind == Kind::Compilation)
        compilationQueue.push ({ std::move (task), SuspendHelpers::ScopedTicket (getController()) }, isOnAudioThread);
    else
        (kind == Kind::HighPriorityCallback ? highPriorityQueue : lowPriorityQueue).push ({ std::move (task), {} }, isOnAudioThread);

    wakeUp.wake();
}

//==============================================================================
void JavascriptThreadPool::run()
{
    while (! threadShouldExit())
    {
        runCompilations();
        runCallbacks();
        repaintPanels();
        wakeUp.wait (500);
    }
}

/** Now and then only: while the message thread is busy itself, nobody makes use of the room. */
void JavascriptThreadPool::makeRoomForPainting()
{
    constexpr int longestPause = 30;
    constexpr auto shortestInterval = 100.0;
    const auto now = juce::Time::getMillisecondCounterHiRes();

    if (! painting.isWaiting() || now - lastPauseForPainting < shortestInterval)
        return;

    lastPauseForPainting = now;

    for (int i = 0; i < longestPause && painting.isWaiting() && ! threadShouldExit(); ++i)
        juce::Thread::sleep (1);
}

void JavascriptThreadPool::runCompilations()
{
    runTasks (compilationQueue, std::numeric_limits<double>::max(), [this] (const Task& task)
    {
        auto waited = longestWaitForVoices;

        if (! getController()->getKillStateHandler().waitUntilVoicesAreKilled (&waited))
            return;

        const LockHelpers::SafeLock lock (getController(), LockHelpers::Type::ScriptLock);

        if (task.getTarget() != nullptr)
            task.getTarget()->extendTimeOut (waited);
    });
}

/** A callback that a block has asked for runs behind it, or each export of a song would differ. */
void JavascriptThreadPool::waitForOfflineBlock() const
{
    while (getController()->getLockFreeDispatcher().getOfflineBlock() == LockFreeDispatcher::OfflineBlock::rendering && ! threadShouldExit())
        std::this_thread::sleep_for (std::chrono::microseconds (50));
}

void JavascriptThreadPool::runCallbacks()
{
    // Callbacks that come faster than they run, such as those of a dragged knob, must not keep compilations and paints waiting, either.
    constexpr auto longestTurn = 30.0;
    runTasks (highPriorityQueue, longestTurn, [this] (const Task&) { waitForOfflineBlock(); });

    // The queue gives what one thread has put into it before it turns to the next one.
    for (SuspendHelpers::Suspended<Task, SuspendHelpers::FreeTicket> waiting; lowPriorityQueue.pop (waiting);)
        nextCallbacks.push_back (std::move (waiting.call));

    // Only a single callback: a slow timer must not keep clicks, compilations and paints waiting.
    if (! threadShouldExit() && ! nextCallbacks.empty())
    {
        makeRoomForPainting();
        const auto task = std::move (nextCallbacks.front());
        nextCallbacks.pop_front();
        task.runWithResult (*this);
        wakeUp.wake();
    }
}

/** Runs waiting tasks for `longestTurn` milliseconds; the rest waits for the next turn. */
template <typename Queue, typename Preparation>
void JavascriptThreadPool::runTasks (Queue& queue, double longestTurn, Preparation&& prepare)
{
    const auto start = juce::Time::getMillisecondCounterHiRes();

    queue.callForEveryElement ([&] (auto& waiting)
    {
        if (threadShouldExit())
            return QueueDrain::Stop;

        makeRoomForPainting();
        prepare (waiting.call);
        waiting.call.runWithResult (*this);
        --numUrgentTasks;

        if (juce::Time::getMillisecondCounterHiRes() - start < longestTurn)
            return QueueDrain::Continue;

        wakeUp.wake();
        return QueueDrain::Stop;
    });
}

void JavascriptThreadPool::repaintPanels()
{
    const ScopedTaskKind repainting (*this, Kind::LowPriorityCallback);

    deferredPanels.callForEveryElement ([this] (WeakReference<DeferredRepaintTarget>& panel)
    {
        const LockHelpers::SafeLock lock (getController(), LockHelpers::Type::ScriptLock);      // panels are deleted with it

        if (panel != nullptr)
            panel->repaintDeferred();

        return QueueDrain::Continue;
    });
}

} // namespace orva
