#include "core/threads/UpdateDispatcher.h"

namespace orva
{

UpdateDispatcher::Listener::Listener (UpdateDispatcher* d, bool leadsToSound) : request (new Request (this, leadsToSound)), dispatcher (d) {}

void UpdateDispatcher::Listener::enqueueListener()
{
    request->cancelled = false;

    if (dispatcher == nullptr || request->pending.exchange (true))
        return;

    dispatcher->numForSound += request->leadsToSound;
    request->incReferenceCount();
    request->next = dispatcher->newestRequest;

    while (! dispatcher->newestRequest.compare_exchange_weak (request->next, request.get())) {}
}

UpdateDispatcher::UpdateDispatcher()
{
    start();
}

UpdateDispatcher::~UpdateDispatcher()
{
    stopTimer();

    for (auto* request = takeRequests(); request != nullptr;)
        std::exchange (request, request->next)->decReferenceCount();
}

UpdateDispatcher::Request* UpdateDispatcher::takeRequests() noexcept
{
    Request* oldest = nullptr;

    for (auto* request = newestRequest.exchange (nullptr); request != nullptr;)
    {
        auto* older = std::exchange (request->next, oldest);
        oldest = std::exchange (request, older);
    }

    return oldest;
}

/** Requests that come while these are served wait for the next tick. */
void UpdateDispatcher::serveRequests()
{
    for (auto* next = takeRequests(); next != nullptr;)
    {
        const juce::ReferenceCountedObjectPtr<Request> request (next);
        next->decReferenceCount();
        next = next->next;
        request->pending = false;       // from now on it may be in the list again

        if (auto* listener = request->listener.get(); listener != nullptr && ! request->cancelled)
            listener->handleUpdate();

        numForSound -= request->leadsToSound;
    }
}

} // namespace orva
