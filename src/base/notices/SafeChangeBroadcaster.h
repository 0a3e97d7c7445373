#pragma once

#include "base/notices/PooledUIUpdater.h"
#include "base/threads/WeakReference.h"

namespace orva
{

class SafeChangeBroadcaster;

/** Hears of changes on the message thread. It may die without removing itself from its broadcasters. */
class SafeChangeListener : public PooledUIUpdater::Listener
{
public:
    void handlePooledMessage (PooledUIUpdater::Broadcaster*) override;

    virtual void changeListenerCallback (SafeChangeBroadcaster*) = 0;

private:
    ORVA_WEAK_REFERENCEABLE
};

//==============================================================================
/** Announces changes from any thread; its listeners are always called on the message thread, or on a thread that holds
    the message lock.

    On the audio thread use `sendPooledChangeMessage` alone: the other messages go through the system's message queue.

    Any thread may delete it, unless it sends pooled messages. Scripts do so with the data that they own.
*/
class SafeChangeBroadcaster : public PooledUIUpdater::Broadcaster
{
public:
    SafeChangeBroadcaster();
    ~SafeChangeBroadcaster() override;

    /** Adds it for both kinds of message. Removing null removes the listeners that are gone. */
    void addChangeListener (SafeChangeListener*);
    void removeChangeListener (SafeChangeListener*);

    /** Also cancels a message under way. Pooled messages still reach their listeners. */
    void removeAllChangeListeners();

    /** Calls the listeners later, once for all messages until then. */
    void sendChangeMessage() { notice->send(); }

    /** Calls the listeners before it returns, or later when this isn't the message thread. Other threads that add or
        remove listeners wait meanwhile. */
    void sendSynchronousChangeMessage();

private:
    /** A message, and whom it reaches. It may be on its way when its sender dies: without listeners it doesn't touch that. */
    struct Notice : juce::MessageManager::MessageBase
    {
        explicit Notice (SafeChangeBroadcaster& s) : sender (s) {}

        void send();
        void cancel() noexcept              { isOnItsWay = false; }
        void callListeners();
        void messageCallback() override;

        SafeChangeBroadcaster& sender;
        std::atomic<bool> isOnItsWay { false };
        WeakListenerList<SafeChangeListener> listeners;
    };

    const juce::ReferenceCountedObjectPtr<Notice> notice;

    ORVA_WEAK_REFERENCEABLE
};

} // namespace orva
