#include "base/notices/SafeChangeBroadcaster.h"

namespace orva
{

void SafeChangeListener::handlePooledMessage (PooledUIUpdater::Broadcaster* broadcaster)
{
    changeListenerCallback (dynamic_cast<SafeChangeBroadcaster*> (broadcaster));
}

SafeChangeBroadcaster::SafeChangeBroadcaster (const juce::String& nameToUse) : name (nameToUse), dispatcher (*this)
{
    masterReference.getSharedPointer (this);
}

SafeChangeBroadcaster::~SafeChangeBroadcaster()
{
    dispatcher.cancelPendingUpdate();
    masterReference.clear();
}

void SafeChangeBroadcaster::addChangeListener (SafeChangeListener* listener)
{
    listeners.add (listener);
    addPooledListener (listener);
}

void SafeChangeBroadcaster::removeChangeListener (SafeChangeListener* listener)
{
    listeners.remove (listener);
    removePooledListener (listener);
}

void SafeChangeBroadcaster::removeAllChangeListeners()
{
    dispatcher.cancelPendingUpdate();
    listeners.clear();
}

void SafeChangeBroadcaster::sendSynchronousChangeMessage()
{
    if (! juce::MessageManager::existsAndIsLockedByCurrentThread())
    {
        dispatcher.triggerAsyncUpdate();
        return;
    }

    listeners.callWhileLocked ([this] (SafeChangeListener& listener) { listener.changeListenerCallback (this); });
}

} // namespace orva
