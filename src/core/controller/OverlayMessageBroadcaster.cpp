#include "core/controller/OverlayMessageBroadcaster.h"

namespace orva
{

void OverlayMessageBroadcaster::postOverlayMessage (int state, const juce::String& message)
{
    {
        const juce::ScopedLock lock (messageLock);

        if (current.state == CriticalCustomError)
            return;

        current = { state, message };
    }

    updater.triggerAsyncUpdate();
}

void OverlayMessageBroadcaster::addOverlayListener (Listener* listener)
{
    listeners.add (listener);

    if (const auto message = getMessage(); message.state == CriticalCustomError)
        listener->handleOverlayMessage (message.state, message.text);
}

OverlayMessageBroadcaster::Message OverlayMessageBroadcaster::getMessage() const
{
    const juce::ScopedLock lock (messageLock);
    return current;
}

void OverlayMessageBroadcaster::deliver()
{
    const auto message = getMessage();
    listeners.call ([&] (Listener& l) { l.handleOverlayMessage (message.state, message.text); });
}

} // namespace orva
