#include "sampler/maps/SampleMapNotifier.h"
#include "core/controller/MainController.h"
#include "core/threads/LockHelpers.h"
#include "sampler/ModulatorSampler.h"
#include "sampler/maps/SampleMap.h"

namespace orva
{

SampleMapNotifier::SampleMapNotifier (SampleMap& map) : parent (map) {}

SampleMapNotifier::~SampleMapNotifier()
{
    cancelPendingUpdate();
}

SampleMapNotifier::Collector::Collector (SampleMapNotifier& n) : notifier (n), dispatcher (n.parent.getSampler().getController()->getLockFreeDispatcher())
{
    dispatcher.addSource (this);
}

SampleMapNotifier::Collector::~Collector()
{
    dispatcher.removeSource (this);
}

void SampleMapNotifier::Collector::deliver()
{
    const auto number = numRequested.load();

    if (numServed != number)
        notifier.handleHeavyweightPropertyChanges();

    numServed = number;
}

void SampleMapNotifier::ChangeList::add (ModulatorSamplerSound& sound, const juce::Identifier& id, const juce::var& newValue)
{
    const juce::ScopedLock sl (lock);
    const auto [place, isNew] = places.emplace (&sound, entries.size());

    if (isNew)
        entries.push_back ({ &sound, {} });

    entries[place->second].values.set (id, newValue);
}

std::vector<SampleMapNotifier::ChangeList::Entry> SampleMapNotifier::ChangeList::takeAll()
{
    const juce::ScopedLock sl (lock);
    places.clear();
    return std::exchange (entries, {});
}

bool SampleMapNotifier::ChangeList::isEmpty() const
{
    const juce::ScopedLock sl (lock);
    return entries.empty();
}

//==============================================================================
void SampleMapNotifier::queuePropertyChange (ModulatorSamplerSound& sound, const juce::Identifier& id, const juce::var& newValue)
{
    if (SampleIds::isHeavyweight (id))
    {
        waitingChanges.add (sound, id, newValue);
        collector.request();
        return;
    }

    sound.updateInternalData (id, newValue);

    if (id == SampleIds::LoKey || id == SampleIds::HiKey)
        ++numKeyChanges;

    appliedChanges.add (sound, id, newValue);
    triggerAsyncUpdate();
}

void SampleMapNotifier::notifySampleAmountChanged()
{
    soundCountChanged = true;
    triggerAsyncUpdate();
}

void SampleMapNotifier::notifyMapChanged (juce::NotificationType notification)
{
    soundCountChanged = false;
    mapChanged = true;

    if (notification == juce::sendNotificationAsync)
        triggerAsyncUpdate();
    else
        deliverLightWeightChanges();
}

void SampleMapNotifier::handleAsyncUpdate()
{
    deliverLightWeightChanges();

    if (! appliedChanges.isEmpty())
        triggerAsyncUpdate();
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

    for (const auto& change : appliedChanges.takeAll())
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
        auto& notifier = sampler.getSampleMap().getNotifier();
        auto hasOtherFiles = false;

        for (const auto& change : notifier.waitingChanges.takeAll())
        {
            notifier.applyToAudio (*change.sound, change.values);
            hasOtherFiles |= change.values.contains (SampleIds::FileName);
        }

        if (hasOtherFiles)
            sampler.reportUnreadableSamples();
    });
}

void SampleMapNotifier::applyToAudio (ModulatorSamplerSound& sound, const juce::NamedValueSet& changes)
{
    {
        // A lock for each sound, or a host that saves the instrument would wait for all of them.
        const LockHelpers::SafeLock lock (parent.getSampler().getController(), LockHelpers::Type::SampleLock);

        if (! sound.wasRemoved())
            sound.followNode();
    }

    for (const auto& [id, value] : changes)
        appliedChanges.add (sound, id, value);

    triggerAsyncUpdate();
}

} // namespace orva
