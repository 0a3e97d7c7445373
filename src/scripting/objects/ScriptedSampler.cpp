#include "scripting/objects/ScriptedSampler.h"
#include "core/controller/MainController.h"
#include "core/threads/LockHelpers.h"
#include "scripting/objects/ModuleHandler.h"

namespace orva::ApiHelpers
{

/** While a host plays, a sampler would restore its map only later, and with it the routing that the script's next lines change. So this makes silence
    and restores it at once, as at a new start. */
static void restoreNow (Processor& sampler, const juce::ValueTree& state)
{
    const ScopedSilence silence (*sampler.getMainController(), nullptr);
    const LockHelpers::SafeLock lock (sampler.getMainController(), LockHelpers::Type::SampleLock);
    sampler.restoreState (state);
}

/** Routing and microphones belong to the map, too. */
void ScriptedSampler::dataWillChange (const Processor& sampler)
{
    if (! areRemembered)
        return;

    changed = true;
    restoreWaitingData();

    if (! mapBefore.isValid())
        mapBefore = sampler.exportState (false);
}

juce::ValueTree ScriptedSampler::exportData (const Processor& sampler) const
{
    return ModulatorSampler::withMapOf (sampler.exportState (false), {});
}

void ScriptedSampler::restoreData (Processor& sampler, const juce::ValueTree& state) const
{
    restoreNow (sampler, ModulatorSampler::withMapOf (state, sampler.exportState (false)));
}

void ScriptedSampler::restoreMap (const juce::ValueTree& stateWithMap) const
{
    if (auto* sampler = getSampler())
        restoreNow (*sampler, ModulatorSampler::withMapOf (sampler->exportState (false), stateWithMap));
}

void ScriptedSampler::loadSampleMap (const PoolHelpers::Reference& reference, bool isStart)
{
    isMapWaiting = false;

    changeMap ([&] (ModulatorSampler& sampler)
    {
        // As when it is loaded for the first time, but the samples that are there stay.
        if (isStart && areRemembered)
            restoreMap ({ "Map", { { "SampleMapID", reference.getReferenceText() } } });
        else
            sampler.loadSampleMap (reference);
    });
}

void ScriptedSampler::restoreWaitingData()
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
