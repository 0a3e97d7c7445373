#pragma once

#include "base/threads/AudioSlot.h"
#include "sampler/ModulatorSampler.h"
#include "sampler/maps/SampleMap.h"

namespace orva
{

/** Keeps the sounds of a sampler sorted by round-robin group, so that a note only tests those of the current one. */
class GroupedRoundRobinCollector : public ModulatorSynth::SoundCollectorBase,
                                   private SampleMap::Listener,
                                   private juce::AsyncUpdater
{
public:
    /** Collects nothing until the message thread has sorted the sounds. */
    explicit GroupedRoundRobinCollector (ModulatorSampler&);
    ~GroupedRoundRobinCollector() override;

    void collectSounds (const OrvaEvent& noteOn, ModulatorSynth::SoundSet&) override;

    /** Follows the sampler's map only while it is in use. */
    void setActive (bool shouldBeActive);

private:
    using Group = std::vector<ModulatorSamplerSound::Ptr>;

    void mapReplaced (const SampleMap::Reference&) override     { triggerAsyncUpdate(); }
    void soundCountChanged() override                           { triggerAsyncUpdate(); }
    void mapEmptied() override                                  { triggerAsyncUpdate(); }
    void soundPropertyChanged (ModulatorSamplerSound*, const juce::Identifier&, const juce::var&) override;
    void handleAsyncUpdate() override;

    ModulatorSampler& sampler;
    AudioSlot<std::vector<Group>> groups;
};

} // namespace orva
