#include "sampler/maps/SampleMapNotifier.h"
#include "core/controller/MainController.h"
#include "core/threads/LockFreeDispatcher.h"
#include "core/threads/LockHelpers.h"
#include "sampler/ModulatorSampler.h"
#include "sampler/maps/SampleMap.h"

namespace orva
{

SampleMapNotifier::SampleMapNotifier (SampleMap& map) : parent (map) {}

void SampleMapNotifier::ChangeList::add (ModulatorSamplerSound& sound, const juce::Identifier& id, const juce::var& newValue)
{
    const juce::ScopedLock sl (lock);
    auto entry = std::find_if (entries.begin(), entries.end(), [&] (const Entry& e) { return e.sound.get() == &sound; });

    if (entry == entries.end())
        entry = entries.insert (entry, { &sound, {} });

    entry->values.set (id, newValue);
}

std::vector<SampleMapNotifier::ChangeList::Entry> SampleMapNotifier::ChangeList::takeAll()
{
    const juce::ScopedLock sl (lock);
    return std::exchange (entries, {});
}

//==============================================================================
void SampleMapNotifier::queuePropertyChange (ModulatorSamplerSound& sound, const juce::Identifier& id, const juce::var& newValue)
{
    if (SampleIds::isHeavyweight (id))
    {
        heavyChanges.add (sound, id, newValue);
        collector.triggerAsyncUpdate();
        return;
    }

    sound.updateInternalData (id, newValue);
    lightChanges.add (sound, id, newValue);
    triggerLightWeightUpdate();
}

void SampleMapNotifier::notifySampleAmountChanged()
{
    soundCountChanged = true;
    triggerLightWeightUpdate();
}

void SampleMapNotifier::notifyMapChanged (juce::NotificationType notification)
{
    soundCountChanged = false;
    mapChanged = true;

    if (notification == juce::sendNotificationAsync)
        triggerLightWeightUpdate();
    else
        deliverLightWeightChanges();
}

void SampleMapNotifier::triggerLightWeightUpdate()
{
    if (lightUpdatePending.exchange (true))
        return;

    parent.getSampler().getController()->getLockFreeDispatcher().callOnMessageThread (this, [] (Dispatchable* d)
    {
        auto& notifier = static_cast<SampleMapNotifier&> (*d);
        notifier.lightUpdatePending = false;    // first, so that a change from now on is delivered again
        notifier.deliverLightWeightChanges();
        return Status::OK;
    });
}

void SampleMapNotifier::deliverLightWeightChanges()
{
    if (mapChanged.exchange (false))
    {
        soundCountChanged = false;
        parent.listeners.call ([reference = parent.getReference()] (SampleMap::Listener& l) { l.mapReplaced (reference); });
        return;
    }

    if (soundCountChanged.exchange (false))
    {
        parent.listeners.call ([] (SampleMap::Listener& l) { l.soundCountChanged(); });
        return;
    }

    for (const auto& change : lightChanges.takeAll())
        if (! change.sound->wasRemoved())
            parent.listeners.call ([&change] (SampleMap::Listener& l)
            {
                for (const auto& [id, value] : change.values)
                    l.soundPropertyChanged (change.sound.get(), id, value);
            });
}

//==============================================================================
void SampleMapNotifier::handleHeavyweightPropertyChanges()
{
    parent.getSampler().killAllVoicesAndCall ([] (ModulatorSampler& sampler)
    {
        const LockHelpers::SafeLock lock (sampler.getController(), LockHelpers::Type::SampleLock);

        for (const auto& change : sampler.getSampleMap().getNotifier().heavyChanges.takeAll())
            if (! change.sound->wasRemoved())
                change.sound->applyHeavyweightProperties (change.values);
    });
}

} // namespace orva
