#include "core/pools/PoolBase.h"

#include "core/pools/PoolDataProvider.h"

namespace orva
{

PoolBase::NotificationSuspender::NotificationSuspender (PoolBase& p, EventType sendAtEnd) : pool (p), eventAtEnd (sendAtEnd)
{
    pool.notifier.suspended = true;
}

PoolBase::NotificationSuspender::~NotificationSuspender()
{
    pool.notifier.suspended = false;
    pool.notifyPoolChange (eventAtEnd, juce::sendNotificationAsync);
}

PoolBase::PoolBase (MainController* controller, FileHandlerBase* parent, FileHandlerBase::SubDirectories resourceKind)
    : ControlledObject (controller),
      parentHandler (parent),
      kind (resourceKind),
      dataProvider (std::make_unique<DataProvider> (*this))
{
}

PoolBase::~PoolBase() = default;

void PoolBase::notifyPoolChange (EventType event, juce::NotificationType notification, const Reference& reference)
{
    if (notification == juce::sendNotificationSync)
    {
        notifier.store (event, reference);
        notifier.handleAsyncUpdate();
    }
    else if (notification != juce::dontSendNotification && ! notifier.suspended)
    {
        notifier.store (event, reference);
        notifier.triggerAsyncUpdate();
    }
}

void PoolBase::Notifier::store (EventType newEvent, const Reference& newReference)
{
    const juce::ScopedLock sl (lock);
    event = newEvent;
    reference = newReference;
}

void PoolBase::Notifier::handleAsyncUpdate()
{
    const auto [currentEvent, currentReference] = [this]
    {
        const juce::ScopedLock sl (lock);
        return std::pair (event, reference);
    }();

    pool.listeners.call ([&, e = currentEvent, &r = currentReference] (Listener& listener)
    {
        switch (e)
        {
            case EventType::Added:      listener.poolEntryAdded(); break;
            case EventType::Removed:    listener.poolEntryRemoved(); break;
            case EventType::Changed:    listener.poolEntryChanged (r); break;
            case EventType::Reloaded:   listener.poolEntryReloaded (r); break;
        }
    });
}

} // namespace orva
