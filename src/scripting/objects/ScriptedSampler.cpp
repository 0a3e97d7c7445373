#include "scripting/objects/ScriptedSampler.h"
#include "core/controller/MainController.h"

namespace orva::ApiHelpers
{

/** Routing and microphones belong to the map, too. */
void ScriptedSampler::dataWillChange (const Processor& sampler)
{
    if (! areRemembered)
        return;

    changed = true;
    restoreWaitingMap();

    if (! mapBefore.isValid())
        mapBefore = sampler.exportState (false);
}

juce::ValueTree ScriptedSampler::exportData (const Processor& sampler) const
{
    return ModulatorSampler::withMapOf (sampler.exportState (false), {});
}

void ScriptedSampler::restoreData (Processor& sampler, const juce::ValueTree& state) const
{
    sampler.restoreState (ModulatorSampler::withMapOf (state, sampler.exportState (false)));
}

void ScriptedSampler::restoreMap (const juce::ValueTree& stateWithMap) const
{
    if (auto* sampler = getSampler())
        sampler->restoreState (ModulatorSampler::withMapOf (sampler->exportState (false), stateWithMap));
}

void ScriptedSampler::loadSampleMap (const PoolHelpers::Reference& reference)
{
    changeMap ([&, wasMapWaiting = isMapWaiting.exchange (false)] (ModulatorSampler& sampler)
    {
        // As when it is loaded for the first time, but the samples that are there stay.
        if (wasMapWaiting)
            restoreMap ({ "Map", { { "SampleMapID", reference.getReferenceText() } } });
        else
            sampler.loadSampleMap (reference);
    });
}

void ScriptedSampler::restoreWaitingMap()
{
    if (auto* sampler = getSampler(); sampler != nullptr && ! sampler->getMainController()->getKillStateHandler().isOnAudioThread() && isMapWaiting.exchange (false))
        restoreMap (std::exchange (mapBefore, {}));
}

//==============================================================================
void ScriptedSampler::takeBack()
{
    ScriptedChanges::takeBack();
    isMapWaiting = mapBefore.isValid();
}

void ScriptedSampler::giveBack (bool hasSucceeded)
{
    if (isMapWaiting.exchange (false))
        restoreMap (std::exchange (mapBefore, {}));

    ScriptedChanges::giveBack (hasSucceeded);
}

} // namespace orva::ApiHelpers
