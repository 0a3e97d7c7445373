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
    showProgress();

    if (task.isThreadRunning())
        return;

    queue.erase (queue.begin());
    firstHasStarted = false;
    ++numDone;

    if (queue.empty())
        reset();
}

void ThreadWithQuasiModalProgressWindow::Holder::showFirstTask()
{
    if (queue.empty() || overlay == nullptr)
        return;

    overlay->showTask (queue.front().get());
    showProgress();
}

void ThreadWithQuasiModalProgressWindow::Holder::showProgress()
{
    if (overlay != nullptr)
        overlay->showProgress ((numDone + queue.front()->getProgress()) / (numDone + (double) queue.size()));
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
    numDone = 0;

    if (overlay != nullptr)
        overlay->showTask (nullptr);
}

} // namespace orva
