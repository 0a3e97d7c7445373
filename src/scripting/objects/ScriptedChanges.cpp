#include "scripting/objects/ScriptedChanges.h"
#include <algorithm>
#include <map>
#include <set>
#include "core/controller/MainController.h"
#include "core/macros/TurnOfState.h"
#include "core/presets/UserPresetHandler.h"
#include "core/tree/ProcessorIterator.h"
#include "scripting/objects/ModuleNumbers.h"
#include "scripting/objects/ScriptedSampler.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ApiHelpers
{

static ScriptedChanges::Ptr createChanges (Processor& module)
{
    if (auto* sampler = dynamic_cast<ModulatorSampler*> (&module))
        return std::make_shared<ScriptedSampler> (*sampler);

    return std::make_shared<ScriptedChanges> (module);
}

ScriptedChanges::Ptr ScriptedChanges::of (Processor& module)
{
    if (! areRemembered)
        return createChanges (module);

    static juce::CriticalSection lock;
    static std::map<const Processor*, std::weak_ptr<ScriptedChanges>> all;

    const juce::ScopedLock sl (lock);
    std::erase_if (all, [] (auto& known) { return known.second.expired(); });
    auto changes = all[&module].lock();

    // Another module may have had this address.
    if (changes == nullptr || changes->getModule() != &module)
        all[&module] = changes = createChanges (module);

    return changes;
}

ScriptedChanges::ScriptedChanges (Processor& m) : module (&m)
{
    const auto indexes = ModuleNumbers::findAll (m);
    numbers = std::vector<Number> (indexes.size());

    for (size_t i = 0; i < indexes.size(); ++i)
        numbers[i].index = indexes[i];
}

void ScriptedChanges::set (int index, float value)
{
    auto* target = getLiveModule();

    if (target == nullptr)
        return;

    if (index == Processor::Enabled)
        return set (Processor::Bypass, value < 0.5f ? 1.0f : 0.0f);

    const ScopedChange change (*this, *target, false);
    ModuleNumbers::set (*target, index, value);

    if (const auto* script = dynamic_cast<ProcessorWithScriptingContent*> (target); script != nullptr && areRemembered)
        script->controlWasSetByOther (index - script->getAttributeOfControl (0));
}

bool ScriptedChanges::isOpeningState() const
{
    const auto* target = TurnOfState::isOpening ? getLiveModule() : nullptr;
    return target != nullptr && target->getMainController()->getUserPresetHandler().getInstrumentState().isOpeningStateOf (*target);
}

//==============================================================================
static const juce::Identifier modulesBelow ("ChildProcessors");

/** Their values may be others: scripts also change these modules themselves. */
static bool hasSameModules (const juce::ValueTree& state, const juce::ValueTree& other)
{
    const auto modules = state.getChildWithName (modulesBelow), others = other.getChildWithName (modulesBelow);

    return std::equal (modules.begin(), modules.end(), others.begin(), others.end(), [] (const auto& a, const auto& b)
    {
        return a["ID"] == b["ID"] && a["Type"] == b["Type"] && hasSameModules (a, b);
    });
}

static std::set<juce::Identifier> findDifferences (const juce::ValueTree& state, const juce::ValueTree& changedState)
{
    std::set<juce::Identifier> names;

    for (const auto* s : { &state, &changedState })
    {
        for (int i = 0; i < s->getNumProperties(); ++i)
            if (const auto name = s->getPropertyName (i); ! (*s)[name].isDouble() && name.toString() != "Bypassed")
                names.insert (name);

        for (const auto& part : *s)
            names.insert (part.getType());
    }

    std::erase_if (names, [&] (auto& name)
    {
        return state[name] == changedState[name]
            && (name == modulesBelow ? hasSameModules (state, changedState) : state.getChildWithName (name).isEquivalentTo (changedState.getChildWithName (name)));
    });

    return names;
}

bool ScriptedChanges::copyDifferences (const juce::ValueTree& state, const juce::ValueTree& changedState, juce::ValueTree& target)
{
    const auto names = findDifferences (state, changedState);

    for (const auto& name : names)
    {
        target.removeProperty (name, nullptr);
        target.removeChild (target.getChildWithName (name), nullptr);

        if (changedState.hasProperty (name))
            target.setProperty (name, changedState[name], nullptr);

        if (const auto part = changedState.getChildWithName (name); part.isValid())
            target.appendChild (part.createCopy(), nullptr);
    }

    return ! names.empty();
}

/** Where no script has changed the data yet, it is found as it is now. */
void ScriptedChanges::findData (const juce::ValueTree& present)
{
    if (left.isValid() && ! findDifferences (left, present).empty())
        wasDrawn = true;

    auto nowFound = present.createCopy(), nowLeft = present.createCopy();
    copyDifferences (left, found, nowFound);
    copyDifferences (found, left, nowLeft);
    found = nowFound;
    left = nowLeft;
}

ScriptedChanges::ScopedChange::ScopedChange (ScriptedChanges& c, Processor& m, bool ofData) : changes (c), target (m)
{
    if (! areRemembered)
        return;

    changes.changed = true;

    for (size_t i = 0; i < std::min (numbers.size(), changes.numbers.size()); ++i)
        numbers[i] = ModuleNumbers::get (target, changes.numbers[i].index);

    if (! ofData)
        return;

    if (target.getMainController()->getKillStateHandler().isOnAudioThread())
    {
        changes.ownsAllData = true;
        return;
    }

    changes.dataWillChange (target);
    state = changes.exportData (target);
}

ScriptedChanges::ScopedChange::~ScopedChange()
{
    if (! areRemembered)
        return;

    for (size_t i = 0; i < std::min (numbers.size(), changes.numbers.size()); ++i)
    {
        auto& number = changes.numbers[i];

        if (const auto present = ModuleNumbers::get (target, number.index); present != numbers[i])
        {
            if (! number.isChanged.exchange (true))
                number.found = numbers[i];

            number.left = present;
        }
    }

    if (! state.isValid())
        return;

    const auto changedState = changes.exportData (target);
    const juce::ScopedLock sl (changes.lock);
    changes.findData (state);
    copyDifferences (state, changedState, changes.left);
}

void ScriptedChanges::findData()
{
    if (const auto* target = getModule(); target != nullptr && areRemembered)
    {
        const auto state = exportData (*target);
        const juce::ScopedLock sl (lock);
        findData (state);
    }
}

void ScriptedChanges::takeOverData()
{
    findData();
    ownsAllData = changed = true;
}

bool ScriptedChanges::isDrawn()
{
    findData();
    return wasDrawn;
}

void ScriptedChanges::restoreWaitingData()
{
    if (auto* target = getLiveModule(); target != nullptr && areRemembered)
        for (int i = 0; i < target->getNumChildProcessors(); ++i)
            if (auto* below = target->getChildProcessor (i))
                of (*below)->restoreWaitingData();
}

void ScriptedChanges::rememberModulesBelow()
{
    auto* target = getLiveModule();

    if (target == nullptr || ! areRemembered || modulesBefore.isValid())
        return;

    restoreWaitingData();

    // Scripts may have changed some already: these are remembered as they were found.
    std::vector<std::pair<Ptr, juce::ValueTree>> changedModules;

    for (Processor::Iterator<Processor> below (target); auto* m = below.getNextProcessor();)
        if (auto changes = m != target ? of (*m) : nullptr; changes != nullptr && changes->hasChanged())
            changedModules.emplace_back (changes, m->exportState (false));

    for (auto c = changedModules.rbegin(); c != changedModules.rend(); ++c)
    {
        c->first->takeBack();
        c->first->giveBack (true);
    }

    modulesBefore = target->exportAsValueTree();

    for (const auto& [changes, state] : changedModules)
        changes->change ([&state = state] (Processor& m) { m.restoreState (state); });
}

//==============================================================================
void ScriptedChanges::takeBack()
{
    auto* target = getLiveModule();

    if (! changed.exchange (false) || target == nullptr)
        return;

    // All are compared before any changes: one may say what others mean.
    std::vector<const Number*> unturned;

    for (auto& number : numbers)
        if (number.isChanged.exchange (false) && ModuleNumbers::get (*target, number.index) == number.left)
            unturned.push_back (&number);

    drawn = exportData (*target);
    auto wanted = drawn.createCopy();
    auto isChanged = false;

    {
        const juce::ScopedLock sl (lock);

        if (ownsAllData.exchange (false) && found.isValid())
            left = drawn;
        else
            findData (drawn);

        isChanged = copyDifferences (drawn, found, wanted);
        leftByLastRun = std::exchange (left, found.createCopy());
        wasDrawn = false;
    }

    if (modulesBefore.isValid())
    {
        if (! hasSameModules (modulesBefore, target->exportAsValueTree()))
            target->restoreFromValueTree (modulesBefore);

        wanted.removeChild (wanted.getChildWithName (modulesBelow), nullptr);
        wanted.appendChild (modulesBefore.getChildWithName (modulesBelow).createCopy(), nullptr);
        isChanged = true;
    }

    if (isChanged)
        restoreData (*target, wanted);

    for (const auto* number : unturned)
        ModuleNumbers::set (*target, number->index, number->found);

    modulesBefore = {};
}

void ScriptedChanges::giveBack (bool hasSucceeded)
{
    if (auto* target = getLiveModule(); target != nullptr && drawn.isValid())
        if (auto wanted = exportData (*target); copyDifferences (leftByLastRun, drawn, wanted))
            restoreData (*target, wanted);

    if (! hasSucceeded)
    {
        const juce::ScopedLock sl (lock);
        copyDifferences (drawn, leftByLastRun, left);
        changed = true;
    }

    leftByLastRun = drawn = {};
}

} // namespace orva::ApiHelpers
