#pragma once

#include <deque>
#include <optional>
#include "base/threads/MultiProducerQueue.h"
#include "base/threads/WakeUp.h"
#include "base/threads/WeakReference.h"
#include "core/controller/ControlledObject.h"
#include "core/threads/DeferredRepaintTarget.h"
#include "core/threads/LockHelpers.h"
#include "core/threads/ScriptTaskTarget.h"
#include "core/threads/ScriptedPainting.h"
#include "core/threads/SuspendHelpers.h"

namespace orva
{

/** The one thread of an instance that runs script work: compilations, callbacks and repaints of scripted panels. All of
    it, on whatever thread, runs under the script lock. */
class JavascriptThreadPool : private juce::Thread,
                             public ControlledObject
{
public:
    class Task
    {
    public:
        enum class Kind
        {
            Compilation,            ///< runs first, while no voice plays
            HighPriorityCallback,
            LowPriorityCallback
        };

        using Function = std::function<juce::Result (ScriptTaskTarget*)>;

        Task() = default;
        Task (Kind, ScriptTaskTarget*, Function);

        /** Runs the task on this thread, under the script lock. */
        juce::Result runWithResult (JavascriptThreadPool&) const;

        Kind getKind() const noexcept                   { return kind; }
        ScriptTaskTarget* getTarget() const noexcept    { return target.get(); }
        bool isValid() const noexcept                   { return function != nullptr; }

    private:
        Kind kind = Kind::LowPriorityCallback;
        WeakReference<ScriptTaskTarget> target;
        Function function;
    };

    /** A thing that may move faster than its tasks run, such as a dragged knob, and its part that does. */
    struct Moving
    {
        bool operator== (const Moving&) const = default;

        const void* thing = nullptr;
        int part = 0;
    };

    /** The thread runs when this returns. */
    explicit JavascriptThreadPool (MainController*);
    ~JavascriptThreadPool() override;

    /** Posts work. It runs at once or later, on this or the scripting thread, as fits the caller's thread and the kind of work. From the
        audio thread it takes functions that need no memory of their own. */
    void addJob (Task::Kind, ScriptTaskTarget*, const Task::Function&);

    /** Posts an urgent callback for something that moves, on the message thread. It takes the place of the last one if that is for the same
        part and still waits: a slow script follows the mouse, and the last movement always counts. */
    void addMovement (Moving, ScriptTaskTarget*, const Task::Function&);

    /** Compilations and callbacks of high priority that haven't ended. */
    int getNumUrgentTasks() const noexcept       { return numUrgentTasks; }

    /** Any thread: the panel repaints with the next round of tasks. */
    void addDeferredPaintJob (DeferredRepaintTarget*);

    /** Lets a running task end, for at most a second, then drops everything that waits. */
    void stop();

    LockHelpers::Mutex& getLock() noexcept       { return scriptLock; }
    ScriptedPainting& getPainting() noexcept     { return painting; }

    using juce::Thread::getThreadId;
    using juce::Thread::isThreadRunning;
    using juce::Thread::threadShouldExit;

private:
    template <typename Ticket>
    using TaskQueue = MultiProducerQueue<SuspendHelpers::Suspended<Task, Ticket>>;

    struct ScopedTaskKind;
    struct Movement;

    void run() override;
    void enqueueTask (Task::Kind, ScriptTaskTarget*, const Task::Function&);
    bool runIfFree (const Task&);
    void makeRoomForPainting();
    void runCompilations();
    void waitForOfflineBlock() const;
    void runCallbacks();
    void repaintPanels();

    template <typename Queue, typename Preparation>
    void runTasks (Queue&, double longestTurn, Preparation&&);

    WakeUp wakeUp;
    std::optional<Task::Kind> currentTaskKind;   // of what the pool's thread runs; no other thread looks
    std::atomic<int> numUrgentTasks { 0 };
    std::atomic<juce::uint32> lastUrgentTask { 0 };     // they are numbered as they come
    std::weak_ptr<Movement> lastMovement;               // message thread
    LockHelpers::Mutex scriptLock;
    ScriptedPainting painting { *getController() };
    double lastPauseForPainting = 0.0;      // when it began; scripting thread
    TaskQueue<SuspendHelpers::ScopedTicket> compilationQueue { 128 };
    TaskQueue<SuspendHelpers::FreeTicket> lowPriorityQueue { 8192 }, highPriorityQueue { 2048 };
    std::deque<Task> nextCallbacks;         // taken out of the low-priority queue, in their order; scripting thread
    MultiProducerQueue<WeakReference<DeferredRepaintTarget>> deferredPanels { 1024 };

    JUCE_DECLARE_NON_COPYABLE (JavascriptThreadPool)
};

} // namespace orva
