#pragma once

#include <vector>
#include <juce_events/juce_events.h>
#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"

namespace orva
{

/** A long task that shows its progress inside the plug-in window. What the user sees of it belongs to the interface.

    Where a person starts a single task, use a DialogWindowWithBackgroundThread. */
class ThreadWithQuasiModalProgressWindow : public juce::Thread
{
public:
    using juce::Thread::Thread;

    /** Message thread, ten times a second while the task runs. */
    virtual void updateStatus() {}

    /** From 0 to 1. */
    virtual double getProgress() const { return 0.0; }

    /** The editor's part: shows the dialog of one task over its content. */
    class Overlay
    {
    public:
        virtual ~Overlay() = default;

        /** Null hides the overlay. */
        virtual void showTask (ThreadWithQuasiModalProgressWindow*) = 0;

        /** Of all tasks of the queue, from 0 to 1. */
        virtual void showProgress (double) = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    /** Runs the tasks of an instance one after the other. Message thread. */
    class Holder
    {
    public:
        class Listener
        {
        public:
            virtual ~Listener() = default;
            virtual void tasksWereCancelled() = 0;

        private:
            ORVA_WEAK_REFERENCEABLE
        };

        Holder() = default;
        ~Holder();

        void addTask (std::unique_ptr<ThreadWithQuasiModalProgressWindow>);
        bool hasTasks() const noexcept           { return ! queue.empty(); }

        /** For the cancel button of any task: it ends them all. */
        void cancelAllTasks();

        /** Null when the last editor closes; tasks run on. */
        void setOverlay (Overlay*);

        void addTaskListener (Listener* l)       { listeners.add (l); }
        void removeTaskListener (Listener* l)    { listeners.remove (l); }

    private:
        struct StatusTimer : public juce::Timer
        {
            explicit StatusTimer (Holder& h) : holder (h) {}
            void timerCallback() override    { holder.updateFirstTask(); }

            Holder& holder;
        };

        void updateFirstTask();
        void showFirstTask();
        void showProgress();
        void reset();

        std::vector<std::unique_ptr<ThreadWithQuasiModalProgressWindow>> queue;
        WeakReference<Overlay> overlay;
        WeakListenerList<Listener> listeners;
        bool firstHasStarted = false;
        int numDone = 0;
        StatusTimer timer { *this };

        JUCE_DECLARE_NON_COPYABLE (Holder)
    };
};

} // namespace orva
