#include "core/controller/OverlayMessageBroadcaster.h"

namespace orva
{

void OverlayMessageBroadcaster::postOverlayMessage (int state, const juce::String& message)
{
    {
        const juce::ScopedLock lock (messageLock);

        if (current.state == CriticalCustomError)
            return;

        // A project may miss several files before its editor is open.
        const auto isFurtherError = state == CustomError && current.state == CustomError && ! current.wasHeard && current.text.length() < longestText;

        if (! isFurtherError)
            current = { state, message, false };
        else if (! current.text.contains (message))
            current.text << "\n" << message;
    }

    updater.triggerAsyncUpdate();
}

void OverlayMessageBroadcaster::addOverlayListener (Listener* listener)
{
    listeners.add (listener);

    const auto message = takeMessage();

    if (message.state == CriticalCustomError || (message.isCustom() && ! message.wasHeard))
        listener->handleOverlayMessage (message.state, message.text);
}

OverlayMessageBroadcaster::Message OverlayMessageBroadcaster::takeMessage()
{
    const juce::ScopedLock lock (messageLock);
    const auto message = current;
    current.wasHeard = true;
    return message;
}

void OverlayMessageBroadcaster::deliver()
{
    if (listeners.size() == 0)
        return;

    const auto message = takeMessage();
    listeners.call ([&] (Listener& l) { l.handleOverlayMessage (message.state, message.text); });
}

} // namespace orva
