#include "sampler/GroupedRoundRobinCollector.h"

namespace orva
{

GroupedRoundRobinCollector::GroupedRoundRobinCollector (ModulatorSampler& s) : sampler (s)
{
}

GroupedRoundRobinCollector::~GroupedRoundRobinCollector()
{
    setActive (false);
}

void GroupedRoundRobinCollector::setActive (bool shouldBeActive)
{
    if (shouldBeActive)
    {
        sampler.getSampleMap().addListener (this);
        triggerAsyncUpdate();
    }
    else
    {
        sampler.getSampleMap().removeListener (this);
        cancelPendingUpdate();
        groups.install (nullptr);
    }
}

void GroupedRoundRobinCollector::collectSounds (const OrvaEvent& noteOn, ModulatorSynth::SoundSet& sounds)
{
    const AudioSlot<std::vector<Group>>::Reader reader (groups);
    const auto index = sampler.getCurrentGroup() - 1;

    if (! reader || ! juce::isPositiveAndBelow (index, reader->size()))
        return;

    for (const auto& sound : (*reader)[(size_t) index])
        if (sampler.soundMatchesEvent (*sound, noteOn.getChannel(), noteOn.getNoteNumber(), noteOn.getFloatVelocity()))
            sounds.insert (sound.get());
}

void GroupedRoundRobinCollector::soundPropertyChanged (ModulatorSamplerSound*, const juce::Identifier& id, const juce::var&)
{
    if (id == SampleIds::RRGroup)
        triggerAsyncUpdate();
}

void GroupedRoundRobinCollector::handleAsyncUpdate()
{
    auto sorted = std::make_unique<std::vector<Group>> ((size_t) sampler.getRRGroupAmount());

    for (ModulatorSampler::SoundIterator sounds (sampler); auto sound = sounds.next();)
        if (const int index = (int) sound->getPropertyValue (SampleIds::RRGroup) - 1; juce::isPositiveAndBelow (index, sorted->size()))
            (*sorted)[(size_t) index].push_back (sound);

    groups.install (std::move (sorted));
}

} // namespace orva
