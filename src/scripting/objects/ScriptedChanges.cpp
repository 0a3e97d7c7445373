#include "scripting/objects/ScriptedChanges.h"
#include <algorithm>
#include <optional>
#include "core/controller/MainController.h"
#include "core/modulation/Modulation.h"
#include "core/tree/ScriptModule.h"
#include "sampler/ModulatorSampler.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ApiHelpers
{

static float getSetting (const Processor& module, int index)
{
    switch (index)
    {
        case Processor::Bypass:     return module.isBypassed() ? 1.0f : 0.0f;
        case Processor::Intensity:  return dynamic_cast<const Modulation&> (module).getIntensity();

        case ScriptedChanges::CyclesGroups:
            return dynamic_cast<const ModulatorSampler&> (module).isRoundRobinCycling() ? 1.0f : 0.0f;

        default:                    return module.getAttribute (index);
    }
}

void ScriptedChanges::setUnnoticed (Processor& module, int index, float value)
{
    switch (index)
    {
        case Processor::Bypass:
            module.setBypassed (value > 0.5f, juce::sendNotification);
            break;

        case Processor::Intensity:
            if (auto* modulation = dynamic_cast<Modulation*> (&module))
                modulation->setIntensity (value);

            break;

        case ScriptedChanges::CyclesGroups:
            dynamic_cast<ModulatorSampler&> (module).setUseRoundRobinCycling (value > 0.5f);
            break;

        default:
            return module.setAttribute (index, value, juce::sendNotification);
    }

    module.sendChangeMessage();
}

static bool isOnAudioThread (const Processor& module)
{
    return module.getMainController()->getKillStateHandler().getCurrentThread() == KillStateHandler::TargetThread::AudioThread;
}

/** Without the controls of scripts, which are compiled together with whoever turns them. */
static int countLastingAttributes (const Processor& module)
{
    const auto* script = dynamic_cast<const ProcessorWithScriptingContent*> (&module);
    return script != nullptr && script->asJavascriptProcessor() != nullptr ? script->getAttributeOfControl (0) : getNumAttributes (module);
}

//==============================================================================
ScriptedChanges::ScriptedChanges (Processor& m, std::shared_ptr<WaitingMaps> maps) : module (&m), waitingMaps (std::move (maps))
{
    std::vector<int> indexes { Processor::Bypass };

    if (dynamic_cast<const Modulation*> (&m) != nullptr)
        indexes.push_back (Processor::Intensity);

    if (dynamic_cast<const ModulatorSampler*> (&m) != nullptr)
        indexes.push_back (CyclesGroups);

    for (int i = 0, number = countLastingAttributes (m); i < number; ++i)
        indexes.push_back (i);

    settings = std::vector<Setting> (indexes.size());

    for (size_t i = 0; i < indexes.size(); ++i)
        settings[i].index = indexes[i];
}

static juce::uint32 countChange()
{
    static std::atomic<juce::uint32> numChanges { 0 };
    return ++numChanges;
}

void ScriptedChanges::rememberSettings (const Processor& target)
{
    if (hasChanged())
        return;

    const juce::SpinLock::ScopedLockType lock (firstChangeLock);

    if (hasChanged())
        return;

    for (auto& setting : settings)
        setting.before = getSetting (target, setting.index);

    firstChange = countChange();
}

void ScriptedChanges::set (int index, float value)
{
    auto* target = getLiveModule();

    if (target == nullptr)
        return;

    if (index == Processor::Enabled)
        return set (Processor::Bypass, value < 0.5f ? 1.0f : 0.0f);

    std::optional<ScopedChange> changeOfOthers;

    if (isOnAudioThread (*target))
        rememberSettings (*target);
    else
        changeOfOthers.emplace (*this, *target);

    setUnnoticed (*target, index, value);

    for (auto& setting : settings)
        if (setting.index == index)
        {
            setting.byScript = getSetting (*target, index);
            setting.isSet = true;
        }

    if (const auto* script = dynamic_cast<ProcessorWithScriptingContent*> (target))
        script->controlWasSetByOther (index - script->getAttributeOfControl (0));
}

void ScriptedChanges::prepareForAudioThread()
{
    if (const auto* target = getModule(); target != nullptr && firstDataChange == 0)
        stateBefore = exportState (*target, false);
}

juce::ValueTree ScriptedChanges::exportState (const Processor& target, bool withModulesBelow) const
{
    return waitingMaps->complete (target, target.exportState (withModulesBelow));
}

void ScriptedChanges::restoreWaitingMap() const
{
    if (const auto* target = getModule(); target != nullptr && ! isOnAudioThread (*target))
        waitingMaps->restore (*target);
}

void ScriptedChanges::loadSampleMap (const PoolHelpers::Reference& reference)
{
    change ([&] (Processor& target)
    {
        if (! waitingMaps->replace (target, reference.getReferenceText()))
            dynamic_cast<ModulatorSampler&> (target).loadSampleMap (reference);
    });
}

void ScriptedChanges::rememberState (const Processor& target, bool withModulesBelow)
{
    static const juce::Identifier modulesBelow ("ChildProcessors");

    if (! isOnAudioThread (target))
    {
        if (firstDataChange == 0)
            stateBefore = exportState (target, withModulesBelow);
        else if (withModulesBelow && ! stateBefore.getChildWithName (modulesBelow).isValid())
            stateBefore.appendChild (target.exportState (true).getChildWithName (modulesBelow).createCopy(), nullptr);
    }

    if (firstDataChange == 0)
        firstDataChange = countChange();
}

ScriptedChanges::ScopedChange::ScopedChange (ScriptedChanges& c, const Processor& m) : changes (c), module (m)
{
    changes.rememberSettings (module);

    for (size_t i = 0; i < std::min (values.size(), changes.settings.size()); ++i)
        values[i] = getSetting (module, changes.settings[i].index);
}

ScriptedChanges::ScopedChange::~ScopedChange()
{
    for (size_t i = 0; i < std::min (values.size(), changes.settings.size()); ++i)
    {
        auto& setting = changes.settings[i];

        if (const auto present = getSetting (module, setting.index); present != values[i])
        {
            setting.byScript = present;
            setting.isSet = true;
        }
    }
}

//==============================================================================
void ScriptedChanges::takeBack (std::vector<Ptr> all, WaitingMaps& waiting)
{
    std::erase_if (all, [] (auto& c) { return ! c->hasChanged(); });
    std::sort (all.begin(), all.end(), [] (auto& a, auto& b) { return a->firstChange < b->firstChange; });

    while (! all.empty())
    {
        auto* target = all.front()->getLiveModule();        // none if it has gone with the effect of a slot
        const auto end = std::stable_partition (all.begin(), all.end(), [=] (auto& c) { return c->getModule() == target; });

        if (target != nullptr)
            takeBack (*target, { all.begin(), end }, waiting);

        all.erase (all.begin(), end);
    }
}

/** Attributes are numbers, and set back one by one. Those that a sample map sets belong to it. */
static juce::ValueTree withPresentAttributes (const juce::ValueTree& state, const juce::ValueTree& present)
{
    auto result = state.createCopy();

    for (int i = 0; i < present.getNumProperties(); ++i)
        if (const auto name = present.getPropertyName (i); (present[name].isDouble() || present[name].isBool()) && ! ModulatorSampler::isDecidedByMap (name))
            result.setProperty (name, present[name], nullptr);

    return result;
}

static void restoreState (Processor& module, const juce::ValueTree& state)
{
    const auto present = module.exportState (state.getChildWithName ("ChildProcessors").isValid());

    // In a slot all belongs to its effect.
    if (const auto wanted = module.isFilledByUser() ? state : withPresentAttributes (state, present); ! wanted.isEquivalentTo (present))
        module.restoreState (wanted);
}

void ScriptedChanges::takeBack (Processor& target, std::span<const Ptr> changes, WaitingMaps& waiting)
{
    // All are compared before any changes: one may say what others mean.
    std::vector<const Setting*> changed;

    for (size_t i = 0; i < changes.front()->settings.size(); ++i)
    {
        const auto& setting = changes.front()->settings[i];
        const auto present = getSetting (target, setting.index);
        const auto isByScript = [=] (auto& c) { return i < c->settings.size() && c->settings[i].isSet && c->settings[i].byScript == present; };

        if (present != setting.before && std::any_of (changes.begin(), changes.end(), isByScript))
            changed.push_back (&setting);
    }

    const ScriptedChanges* firstData = nullptr;

    for (const auto& c : changes)
        if (c->firstDataChange != 0 && c->stateBefore.isValid() && (firstData == nullptr || c->firstDataChange < firstData->firstDataChange))
            firstData = c.get();

    if (firstData != nullptr)
    {
        const auto isSampler = dynamic_cast<ModulatorSampler*> (&target) != nullptr;
        restoreState (target, isSampler ? ModulatorSampler::withMapOf (firstData->stateBefore, target.exportState (false)) : firstData->stateBefore);

        if (isSampler)
            waiting.add (target, firstData->stateBefore);
    }

    for (const auto* setting : changed)
        setUnnoticed (target, setting->index, setting->before);
}

//==============================================================================
static void restoreMap (Processor& module, const juce::ValueTree& state)
{
    restoreState (module, ModulatorSampler::withMapOf (module.exportState (false), state));
}

void WaitingMaps::add (Processor& module, const juce::ValueTree& state)
{
    const juce::ScopedLock sl (lock);
    maps.push_back ({ &module, state });
}

WaitingMaps::Waiting WaitingMaps::take (const Processor* module)
{
    const juce::ScopedLock sl (lock);
    const auto found = std::find_if (maps.begin(), maps.end(), [=] (auto& m) { return module == nullptr || m.sampler.get() == module; });

    if (found == maps.end())
        return {};

    const auto result = *found;
    maps.erase (found);
    return result;
}

juce::ValueTree WaitingMaps::complete (const Processor& module, const juce::ValueTree& presentState) const
{
    const juce::ScopedLock sl (lock);
    const auto found = std::find_if (maps.begin(), maps.end(), [&] (auto& m) { return m.sampler.get() == &module; });
    return found != maps.end() ? ModulatorSampler::withMapOf (presentState, found->state) : presentState;
}

void WaitingMaps::restore (const Processor& sampler)
{
    if (const auto waiting = take (&sampler); waiting.sampler != nullptr)
        restoreMap (*waiting.sampler, waiting.state);
}

bool WaitingMaps::replace (const Processor& sampler, const juce::String& reference)
{
    const auto waiting = take (&sampler);

    if (waiting.sampler != nullptr)
        restoreMap (*waiting.sampler, { "Map", { { "SampleMapID", reference } } });

    return waiting.sampler != nullptr;
}

void WaitingMaps::restoreAll()
{
    for (auto next = take (nullptr); next.state.isValid(); next = take (nullptr))
        if (next.sampler != nullptr && ! next.sampler->isPendingDelete())
            restoreMap (*next.sampler, next.state);
}

} // namespace orva::ApiHelpers
