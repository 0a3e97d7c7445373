#include "base/notices/SafeChangeBroadcaster.h"

namespace orva
{

void SafeChangeListener::handlePooledMessage (PooledUIUpdater::Broadcaster* broadcaster)
{
    changeListenerCallback (dynamic_cast<SafeChangeBroadcaster*> (broadcaster));
}

//==============================================================================
void SafeChangeBroadcaster::Notice::send()
{
    if (! isOnItsWay.exchange (true) && ! post())
        cancel();
}

void SafeChangeBroadcaster::Notice::messageCallback()
{
    if (isOnItsWay.exchange (false))
        callListeners();
}

void SafeChangeBroadcaster::Notice::callListeners()
{
    listeners.callWhileLocked ([this] (SafeChangeListener& listener) { listener.changeListenerCallback (&sender); });
}

//==============================================================================
SafeChangeBroadcaster::SafeChangeBroadcaster() : notice (new Notice (*this))
{
}

SafeChangeBroadcaster::~SafeChangeBroadcaster()
{
    notice->cancel();
    notice->listeners.clear();      // waits until those that hear of it right now are done
}

void SafeChangeBroadcaster::addChangeListener (SafeChangeListener* listener)
{
    notice->listeners.add (listener);
    addPooledListener (listener);
}

void SafeChangeBroadcaster::removeChangeListener (SafeChangeListener* listener)
{
    notice->listeners.remove (listener);
    removePooledListener (listener);
}

void SafeChangeBroadcaster::removeAllChangeListeners()
{
    notice->cancel();
    notice->listeners.clear();
}

void SafeChangeBroadcaster::sendSynchronousChangeMessage()
{
    if (juce::MessageManager::existsAndIsLockedByCurrentThread())
        notice->callListeners();
    else
        notice->send();
}

} // namespace orva
