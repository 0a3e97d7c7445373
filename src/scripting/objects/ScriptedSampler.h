#pragma once

#include "core/pools/PoolReference.h"
#include "sampler/ModulatorSampler.h"
#include "scripting/objects/ScriptedChanges.h"

namespace orva::ApiHelpers
{

/** The changes of scripts in a sampler. Its map is large, and mostly a script loads the present one again. So maps aren't compared, and the one before goes
    back when the scripts have run, if none has loaded another one. */
class ScriptedSampler : public ScriptedChanges
{
public:
    using Ptr = std::shared_ptr<ScriptedSampler>;

    explicit ScriptedSampler (ModulatorSampler& s) : ScriptedChanges (s) {}

    /** Calls function (ModulatorSampler&), which changes the map or its samples. */
    template <typename Function>
    void changeMap (Function&& function)
    {
        if (auto* sampler = getSampler())
        {
            dataWillChange (*sampler);
            function (*sampler);
        }
    }

    /** At the start of a script, the map is there when this returns, also while a host plays. */
    void loadSampleMap (const PoolHelpers::Reference&, bool isStart);

    /** The map. */
    void restoreWaitingData() override;

    void takeBack() override;
    void giveBack (bool hasSucceeded) override;

private:
    ModulatorSampler* getSampler() const noexcept       { return static_cast<ModulatorSampler*> (getLiveModule()); }
    void restoreMap (const juce::ValueTree& stateWithMap) const;

    void dataWillChange (const Processor&) override;
    juce::ValueTree exportData (const Processor&) const override;
    void restoreData (Processor&, const juce::ValueTree& state) const override;

    juce::ValueTree mapBefore;          // a state that has it
    std::atomic<bool> isMapWaiting { false };
};

} // namespace orva::ApiHelpers
