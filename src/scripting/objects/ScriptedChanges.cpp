#include "scripting/objects/ScriptedChanges.h"
#include <algorithm>
#include <optional>
#include <set>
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

static bool isSampler (const Processor& module)     { return dynamic_cast<const ModulatorSampler*> (&module) != nullptr; }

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
ScriptedChanges::ScriptedChanges (Processor& m, std::shared_ptr<WaitingStates> waiting) : module (&m), waitingStates (std::move (waiting))
{
    std::vector<int> indexes { Processor::Bypass };

    if (dynamic_cast<const Modulation*> (&m) != nullptr)
        indexes.push_back (Processor::Intensity);

    if (isSampler (m))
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

    if (! areRemembered)
        return setUnnoticed (*target, index, value);

    std::optional<ScopedChange> changeOfOthers;

    if (isOnAudioThread (*target))
        rememberSettings (*target);
    else
        changeOfOthers.emplace (*this, *target, false);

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

//==============================================================================
ScriptedChanges::Part::Part (const juce::ValueTree& state, const juce::Identifier& n)
    : name (n), property (state[n]), tree (state.getChildWithName (n).createCopy()) {}

void ScriptedChanges::Part::copyTo (juce::ValueTree& state) const
{
    state.removeProperty (name, nullptr);
    state.removeChild (state.getChildWithName (name), nullptr);

    if (! property.isVoid())
        state.setProperty (name, property, nullptr);

    if (tree.isValid())
        state.appendChild (tree.createCopy(), nullptr);
}

bool ScriptedChanges::Part::operator== (const Part& other) const
{
    return property == other.property && tree.isEquivalentTo (other.tree);
}

/** Those of the second one. Attributes are numbers, and set back one by one. */
std::vector<ScriptedChanges::Part> ScriptedChanges::findDifferences (const juce::ValueTree& state, const juce::ValueTree& newState)
{
    std::set<juce::Identifier> names;

    for (const auto* s : { &state, &newState })
    {
        for (int i = 0; i < s->getNumProperties(); ++i)
            if (const auto name = s->getPropertyName (i); ! (*s)[name].isDouble() && ! (*s)[name].isBool())
                names.insert (name);

        for (const auto& child : *s)
            names.insert (child.getType());
    }

    std::vector<Part> parts;

    for (const auto& name : names)
        if (Part part (newState, name); ! (part == Part (state, name)))
            parts.push_back (std::move (part));

    return parts;
}

juce::ValueTree ScriptedChanges::exportState (const Processor& target) const
{
    return waitingStates->complete (target, target.exportState (false));
}

ScriptedChanges::ScopedChange::ScopedChange (ScriptedChanges& c, const Processor& m, bool ofData) : changes (c), module (m)
{
    if (! areRemembered)
        return;

    changes.rememberSettings (module);

    for (size_t i = 0; i < std::min (settings.size(), changes.settings.size()); ++i)
        settings[i] = getSetting (module, changes.settings[i].index);

    if (! ofData)
        return;

    // A map is too large to be compared with each change, and in a slot all belongs to its effect.
    if (isOnAudioThread (module) || isSampler (module) || module.isFilledByUser())
        changes.ownsAllData = true;
    else
        state = changes.exportState (module);

    if (changes.firstDataChange != 0)
        return;

    if (! isOnAudioThread (module))
        changes.stateBefore = state.isValid() ? state : changes.exportState (module);

    changes.firstDataChange = countChange();
}

ScriptedChanges::ScopedChange::~ScopedChange()
{
    if (! areRemembered)
        return;

    for (size_t i = 0; i < std::min (settings.size(), changes.settings.size()); ++i)
    {
        auto& setting = changes.settings[i];

        if (const auto present = getSetting (module, setting.index); present != settings[i])
        {
            setting.byScript = present;
            setting.isSet = true;
        }
    }

    if (state.isValid())
        for (auto& part : findDifferences (state, module.exportState (false)))
        {
            std::erase_if (changes.partsByScript, [&] (auto& p) { return p.name == part.name; });
            changes.partsByScript.push_back (std::move (part));
        }
}

void ScriptedChanges::prepareForAudioThread()
{
    if (const auto* target = getModule(); target != nullptr && areRemembered && firstDataChange == 0)
        stateBefore = exportState (*target);
}

void ScriptedChanges::takeOverData()
{
    change ([] (Processor&) {});
    ownsAllData = true;
}

void ScriptedChanges::rememberModulesBelow()
{
    if (const auto* target = getModule(); target != nullptr && areRemembered && ! modulesBefore.isValid())
        modulesBefore = target->exportAsValueTree();
}

void ScriptedChanges::restoreWaitingMap() const
{
    if (const auto* target = getModule(); target != nullptr && ! isOnAudioThread (*target))
        waitingStates->restoreMap (*target);
}

void ScriptedChanges::loadSampleMap (const PoolHelpers::Reference& reference)
{
    change ([&] (Processor& target)
    {
        if (! waitingStates->replaceMap (target, reference.getReferenceText()))
            dynamic_cast<ModulatorSampler&> (target).loadSampleMap (reference);
    });
}

//==============================================================================
void ScriptedChanges::takeBack (std::vector<Ptr> all, WaitingStates& waiting)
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

void ScriptedChanges::takeBack (Processor& target, std::span<const Ptr> changes, WaitingStates& waiting)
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

    takeBackData (target, changes, waiting);

    for (const auto* setting : changed)
        setUnnoticed (target, setting->index, setting->before);
}

static void restoreIfChanged (Processor& module, const juce::ValueTree& state)
{
    if (! state.isEquivalentTo (module.exportState (false)))
        module.restoreState (state);
}

/** Attributes are set back one by one, but for those that a sample map sets: they belong to it. */
static juce::ValueTree withPresentAttributes (juce::ValueTree state, const juce::ValueTree& present)
{
    for (int i = 0; i < present.getNumProperties(); ++i)
        if (const auto name = present.getPropertyName (i); (present[name].isDouble() || present[name].isBool()) && ! ModulatorSampler::isDecidedByMap (name))
            state.setProperty (name, present[name], nullptr);

    return state;
}

static const juce::Identifier modulesBelow ("ChildProcessors");

static bool hasSameModules (const juce::ValueTree& state, const juce::ValueTree& other)
{
    const auto modules = state.getChildWithName (modulesBelow), others = other.getChildWithName (modulesBelow);
    return state["ID"] == other["ID"] && state["Type"] == other["Type"] && modules.getNumChildren() == others.getNumChildren()
        && std::equal (modules.begin(), modules.end(), others.begin(), hasSameModules);
}

void ScriptedChanges::takeBackData (Processor& target, std::span<const Ptr> changes, WaitingStates& waiting)
{
    const ScriptedChanges* first = nullptr;

    for (const auto& c : changes)
        if (c->firstDataChange != 0 && c->stateBefore.isValid() && (first == nullptr || c->firstDataChange < first->firstDataChange))
            first = c.get();

    if (first == nullptr)
        return;

    const auto present = target.exportState (false);
    auto wanted = present.createCopy();

    if (isSampler (target))
    {
        wanted = withPresentAttributes (ModulatorSampler::withMapOf (first->stateBefore, present), present);
        waiting.add (target, first->stateBefore);
    }
    else if (target.isFilledByUser())
    {
        wanted = first->stateBefore;        // with the modules below
    }
    else
    {
        const auto ownsAll = std::any_of (changes.begin(), changes.end(), [] (auto& c) { return c->ownsAllData.load(); });
        juce::ValueTree drawn ("Parts");

        for (const auto& part : findDifferences (first->stateBefore, present))
        {
            auto isScripted = ownsAll, isDrawn = ! ownsAll;

            for (const auto& c : changes)
                for (const auto& byScript : c->partsByScript)
                    if (byScript.name == part.name)
                    {
                        isScripted = true;
                        isDrawn = isDrawn && ! (byScript == part);
                    }

            if (isScripted)
                Part (first->stateBefore, part.name).copyTo (wanted);

            if (isScripted && isDrawn)
                part.copyTo (drawn);
        }

        if (drawn.getNumProperties() + drawn.getNumChildren() > 0)
            waiting.add (target, drawn);
    }

    if (const auto c = std::find_if (changes.begin(), changes.end(), [] (auto& ch) { return ch->modulesBefore.isValid(); }); c != changes.end() && ! target.isFilledByUser())
    {
        if (! hasSameModules ((*c)->modulesBefore, target.exportAsValueTree()))
            target.restoreFromValueTree ((*c)->modulesBefore);

        wanted.appendChild ((*c)->modulesBefore.getChildWithName (modulesBelow).createCopy(), nullptr);
    }

    restoreIfChanged (target, wanted);
}

//==============================================================================
void WaitingStates::restore (Processor& module, const juce::ValueTree& state)
{
    const auto present = module.exportState (false);

    if (isSampler (module))
        return restoreIfChanged (module, withPresentAttributes (ModulatorSampler::withMapOf (present, state), present));

    auto wanted = present.createCopy();

    for (const auto& part : ScriptedChanges::findDifferences ({}, state))
        part.copyTo (wanted);

    restoreIfChanged (module, wanted);
}

void WaitingStates::add (Processor& module, const juce::ValueTree& state)
{
    const juce::ScopedLock sl (lock);
    states.push_back ({ &module, state });
}

WaitingStates::Waiting WaitingStates::take (const Processor* module)
{
    const juce::ScopedLock sl (lock);
    const auto found = std::find_if (states.begin(), states.end(), [=] (auto& s) { return module == nullptr || s.module.get() == module; });

    if (found == states.end())
        return {};

    const auto result = *found;
    states.erase (found);
    return result;
}

juce::ValueTree WaitingStates::complete (const Processor& module, const juce::ValueTree& presentState) const
{
    const juce::ScopedLock sl (lock);
    const auto found = std::find_if (states.begin(), states.end(), [&] (auto& s) { return s.module.get() == &module; });
    return found != states.end() && isSampler (module) ? ModulatorSampler::withMapOf (presentState, found->state) : presentState;
}

void WaitingStates::restoreMap (const Processor& sampler)
{
    if (const auto waiting = take (&sampler); waiting.module != nullptr)
        restore (*waiting.module, waiting.state);
}

bool WaitingStates::replaceMap (const Processor& sampler, const juce::String& reference)
{
    const auto waiting = take (&sampler);

    if (waiting.module != nullptr)
        restore (*waiting.module, { "Map", { { "SampleMapID", reference } } });

    return waiting.module != nullptr;
}

void WaitingStates::restoreAll()
{
    for (auto next = take (nullptr); next.state.isValid(); next = take (nullptr))
        if (next.module != nullptr && ! next.module->isPendingDelete())
            restore (*next.module, next.state);
}

} // namespace orva::ApiHelpers
