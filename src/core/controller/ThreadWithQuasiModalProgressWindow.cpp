#include "core/controller/ThreadWithQuasiModalProgressWindow.h"

namespace orva
{

ThreadWithQuasiModalProgressWindow::Holder::~Holder()
{
    cancelAllTasks();
}

void ThreadWithQuasiModalProgressWindow::Holder::addTask (std::unique_ptr<ThreadWithQuasiModalProgressWindow> task)
{
    queue.push_back (std::move (task));
    timer.startTimer (100);
}

void ThreadWithQuasiModalProgressWindow::Holder::setOverlay (Overlay* newOverlay)
{
    overlay = newOverlay;
    showFirstTask();
}

void ThreadWithQuasiModalProgressWindow::Holder::updateFirstTask()
{
    auto& task = *queue.front();

    if (! firstHasStarted)
    {
        showFirstTask();
        firstHasStarted = task.startThread();
        return;
    }

    task.updateStatus();

    if (task.isThreadRunning())
        return;

    queue.erase (queue.begin());
    firstHasStarted = false;

    if (queue.empty())
        reset();
}

void ThreadWithQuasiModalProgressWindow::Holder::showFirstTask()
{
    if (queue.empty() || overlay == nullptr)
        return;

    longestQueue = juce::jmax (longestQueue, (int) queue.size());
    overlay->showTask (queue.front().get(), numShown++ / (double) longestQueue);
}

void ThreadWithQuasiModalProgressWindow::Holder::cancelAllTasks()
{
    if (! queue.empty())
        listeners.call ([] (Listener& l) { l.tasksWereCancelled(); });

    for (auto& task : queue)
        task->stopThread (-1);

    queue.clear();
    reset();
}

void ThreadWithQuasiModalProgressWindow::Holder::reset()
{
    timer.stopTimer();
    firstHasStarted = false;
    longestQueue = 0;
    numShown = 0;

    if (overlay != nullptr)
        overlay->showTask (nullptr, 0.0);
}

} // namespace orva
