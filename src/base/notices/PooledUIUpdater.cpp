#include "base/notices/PooledUIUpdater.h"

namespace orva
{

PooledUIUpdater::PooledUIUpdater()
{
    startTimer (tickMilliseconds);
}

PooledUIUpdater::~PooledUIUpdater()
{
    masterReference.clear();
    stopTimer();
}

void PooledUIUpdater::timerCallback()
{
    callSimpleTimers();
    callBroadcasters();
}

void PooledUIUpdater::callSimpleTimers()
{
    const auto registered = [this]
    {
        const juce::ScopedLock sl (timerLock);
        return simpleTimers;
    }();

    for (auto& timer : registered)
        if (timer != nullptr && timer->isRunning())
            timer->timerCallback();
}

void PooledUIUpdater::callBroadcasters()
{
    // A listener that sends again without end must not keep this tick for ever.
    auto numLeft = maxWaitingBroadcasters;

    for (WeakReference<Broadcaster> broadcaster; --numLeft >= 0 && waiting.pop (broadcaster);)
        if (broadcaster != nullptr)
            broadcaster->callPooledListeners();
}

//==============================================================================
void PooledUIUpdater::Broadcaster::enablePooledUpdate (PooledUIUpdater* newUpdater)
{
    updater = newUpdater;
}

void PooledUIUpdater::Broadcaster::sendPooledChangeMessage()
{
    // An exchange even when it is already set: so the listeners see all that was written before this call.
    if (pending.exchange (true))
        return;

    if (auto* target = updater.get(); target == nullptr || ! target->waiting.push (this))
        pending = false;
}

void PooledUIUpdater::Broadcaster::callPooledListeners()
{
    // Before the calls: a change that comes meanwhile is delivered again.
    pending.exchange (false);
    pooledListeners.call ([this] (Listener& listener) { listener.handlePooledMessage (this); });
}

//==============================================================================
PooledUIUpdater::SimpleTimer::SimpleTimer (PooledUIUpdater* updaterToUse) : updater (updaterToUse)
{
    start();
}

PooledUIUpdater::SimpleTimer::~SimpleTimer()
{
    stop();
}

void PooledUIUpdater::SimpleTimer::start()
{
    if (updater == nullptr || running)
        return;

    running = true;
    const juce::ScopedLock sl (updater->timerLock);
    updater->simpleTimers.add (this);
}

void PooledUIUpdater::SimpleTimer::stop()
{
    if (updater == nullptr || ! running)
        return;

    running = false;
    const juce::ScopedLock sl (updater->timerLock);
    updater->simpleTimers.removeAllInstancesOf (this);
}

} // namespace orva
