#include "studio/workbench/InstanceValues.h"

#include "core/presets/UserPresetHandler.h"
#include "core/tree/ProcessorIterator.h"
#include "modules/midi/MidiPlayer.h"
#include "scripting/content/Content.h"
#include "scripting/processors/JavascriptProcessor.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva
{

static const juce::Identifier ownerOfValues ("Processor"), controlId ("id"), controlType ("type");

static ScriptingApi::Content& getControls (JavascriptProcessor& script)
{
    return *dynamic_cast<ProcessorWithScriptingContent&> (script).getScriptingContent();
}

static juce::ValueTree findValues (const juce::ValueTree& state, JavascriptProcessor& script)
{
    return state.getChildWithProperty (ownerOfValues, script.getTaskProcessor()->getId());
}

InstanceValues::InstanceValues (MainController& c) : instance (c), start (copy()) {}

/** A user preset that also has the controls which no preset holds. */
juce::ValueTree InstanceValues::copy() const
{
    auto state = instance.getUserPresetHandler().createUserPresetTree();

    for (auto* script : JavascriptProcessor::findAll (instance))
        for (const auto& value : getControls (*script).exportUnsavedControls())
            findValues (state, *script).appendChild (value.createCopy(), nullptr);

    return state;
}

static bool isName (const juce::Identifier& property)
{
    static const juce::Identifier names[] { controlId, controlType, ownerOfValues, "ID", "Type" };
    return std::find (std::begin (names), std::end (names), property) != std::end (names);
}

/** The part of another state that stands for the same control, module or whatever it is. */
static juce::ValueTree findSame (const juce::ValueTree& parts, const juce::ValueTree& part)
{
    const auto isSame = [&] (const juce::ValueTree& other)
    {
        for (int i = 0; i < part.getNumProperties(); ++i)
            if (const auto property = part.getPropertyName (i); isName (property) && other[property] != part[property])
                return false;

        return other.hasType (part.getType());
    };

    const auto found = std::find_if (parts.begin(), parts.end(), isSame);
    return found != parts.end() ? *found : juce::ValueTree();
}

/** Leaves only what isn't as at the start: from there a state takes what it lacks. Of lists and modules each part counts for itself. */
static void removeUnchanged (juce::ValueTree state, const juce::ValueTree& start)
{
    for (int i = state.getNumProperties(); --i >= 0;)
        if (const auto property = state.getPropertyName (i); ! isName (property) && state[property] == start[property])
            state.removeProperty (property, nullptr);

    for (int i = state.getNumChildren(); --i >= 0;)
    {
        const auto part = state.getChild (i), before = findSame (start, part);

        if (part.isEquivalentTo (before))
            state.removeChild (i, nullptr);
        else if (part.hasType ("Content") || part.hasType ("Modules") || state.hasType ("Modules"))
            removeUnchanged (part, before);
    }
}

/** Nobody could read the values meanwhile. */
static void stopEndlessScripts (MainController& instance)
{
    constexpr auto longestWait = 0.3;

    if (const LockHelpers::TryLock lock (instance, LockHelpers::Type::ScriptLock, longestWait); ! lock.isLocked())
        for (auto* script : JavascriptProcessor::findAll (instance))
            script->stopRunningScript();
}

bool InstanceValues::takeFrom (const InstanceValues& former)
{
    stopEndlessScripts (former.instance);
    auto changes = former.copy();

    if (changes.isEquivalentTo (taken.isValid() ? taken : former.start))
        return false;

    taken = changes.createCopy();
    removeUnchanged (changes, former.start);

    // The edited script may have given the name to a control of another type
    for (auto* script : JavascriptProcessor::findAll (instance))
        for (auto values = findValues (changes, *script); const auto& value : values.createCopy())
            if (const auto control = getControls (*script).getComponentWithName (value[controlId].toString()); control == nullptr || control->getObjectName().toString() != value[controlType].toString())
                values.removeChild (values.getChildWithProperty (controlId, value[controlId]), nullptr);

    instance.getUserPresetHandler().loadUserPreset (changes, false);

    for (auto* script : JavascriptProcessor::findAll (instance))
        getControls (*script).turnUnsavedControls (findValues (changes, *script));

    return true;
}

void InstanceValues::endRecordings()
{
    for (Processor::Iterator<MidiPlayer> players (getRootProcessor (&instance)); auto* player = players.getNextProcessor();)
        if (player->getPlayState() == MidiPlayer::PlayState::Record)
            player->stop (0);
}

} // namespace orva
