#include "core/threads/UpdateDispatcher.h"

namespace orva
{

UpdateDispatcher::Listener::Listener (UpdateDispatcher* d) : dispatcher (d)
{
    juce::WeakReference<Listener> createMaster (this);
}

void UpdateDispatcher::Listener::enqueueListener()
{
    cancelled = false;

    if (pending.exchange (true))
        return;

    // When thousands wait, the next request tries again.
    if (dispatcher != nullptr && ! dispatcher->pendingListeners.push (this))
        pending = false;
}

UpdateDispatcher::UpdateDispatcher()
{
    juce::WeakReference<UpdateDispatcher> createMaster (this);
    start();
}

UpdateDispatcher::~UpdateDispatcher()
{
    stopTimer();
}

void UpdateDispatcher::timerCallback()
{
    // Requests that come while these are served wait for the next tick.
    for (auto numToServe = pendingListeners.getNumWaiting(); --numToServe >= 0;)
    {
        juce::WeakReference<Listener> listener;

        if (! pendingListeners.pop (listener) || listener == nullptr)
            continue;

        listener->pending = false;

        if (! listener->cancelled)
            listener->handleUpdate();
    }
}

} // namespace orva
