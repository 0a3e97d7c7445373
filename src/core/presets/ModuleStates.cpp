#include "core/controller/MainController.h"
#include "core/controller/ScopedSoftBypassDisabler.h"
#include "core/modulation/Modulation.h"
#include "core/presets/UserPresetHandler.h"
#include "core/synth/ModulatorSynthChain.h"
#include "core/tree/Chain.h"
#include "core/tree/ProcessorIterator.h"
#include "core/tree/ScriptModule.h"

namespace orva
{

namespace StateIds
{
    static const juce::Identifier Modules ("Modules"), Content ("Content"), Script ("Script"), Type ("Type"), ID ("ID"), Bypassed ("Bypassed"),
                                  Intensity ("Intensity"), ChildProcessors ("ChildProcessors");
}

std::vector<ScriptModule*> UserPresetHandler::findFrontModules() const
{
    std::vector<ScriptModule*> scripts;

    for (Processor::Iterator<ScriptModule> all (getRootProcessor (&mainController)); auto* script = all.getNextProcessor();)
        if (script->isFront())
            scripts.push_back (script);

    return scripts;
}

juce::StringArray UserPresetHandler::getStoredModules() const
{
    juce::StringArray ids;

    for (auto* script : findFrontModules())
        ids.mergeArray (script->getModulesInUserPreset());

    return ids;
}

//==============================================================================
/** Without what belongs to the editors of instrument makers, without scripts, which are the instrument's own, and without what is
    stored beside the modules. */
static void removeForeignParts (juce::ValueTree module)
{
    module.removeProperty (StateIds::Script, nullptr);

    for (auto* id : { "EditorStates", "MidiAutomation", "MPEData", "UIData", "macro_controls" })
        module.removeChild (module.getChildWithName (id), nullptr);

    for (auto child : module.getChildWithName (StateIds::ChildProcessors))
        removeForeignParts (child);
}

juce::ValueTree UserPresetHandler::exportModuleStates (const juce::StringArray& moduleIds) const
{
    juce::ValueTree modules (StateIds::Modules);

    for (const auto& id : moduleIds)
    {
        if (const auto* module = Processor::findProcessorWithId (getRootProcessor (&mainController), id))
        {
            const auto state = module->exportAsValueTree();
            removeForeignParts (state);
            modules.appendChild (state, nullptr);
        }
    }

    return modules;
}

//==============================================================================
static bool hasSameModules (const Processor& module, const juce::ValueTree& state)
{
    const auto children = state.getChildWithName (StateIds::ChildProcessors);

    if (state[StateIds::ID].toString() != module.getId() || state[StateIds::Type].toString() != module.getType().toString()
        || children.getNumChildren() != module.getNumChildProcessors())
        return false;

    for (int i = 0; i < module.getNumChildProcessors(); ++i)
        if (! hasSameModules (*module.getChildProcessor (i), children.getChild (i)))
            return false;

    return true;
}

static bool containsScript (Processor& module)
{
    return Processor::Iterator<ScriptModule> (&module).getNextProcessor() != nullptr;
}

/** A chain that is restored as a whole makes its modules anew, and the script's handles, macros and learned controllers lose them.
    Synthesisers hold more than their modules, and presets don't name them. */
static bool isPlainChain (const Processor& module)
{
    return dynamic_cast<const Chain*> (&module) != nullptr && dynamic_cast<const ModulatorSynth*> (&module) == nullptr;
}

/** An older version didn't have the newest parameters. Modules would read them as 0, so they get what they have. */
static void addMissingParameters (const Processor& module, juce::ValueTree state)
{
    for (int i = 0; i < module.getNumParameters(); ++i)
        if (const auto id = module.getIdentifierForParameterIndex (i); id.isValid() && ! state.hasProperty (id))
            state.setProperty (id, static_cast<double> (module.getAttribute (i)), nullptr);

    for (int i = 0; i < module.getNumChildProcessors(); ++i)
        addMissingParameters (*module.getChildProcessor (i), state.getChildWithName (StateIds::ChildProcessors).getChild (i));
}

/** A state never changes which modules and scripts the instrument has: one of another version only gives its values to the modules
    that both have. */
static void restoreModule (Processor& module, const juce::ValueTree& state)
{
    if (! isPlainChain (module) && ! containsScript (module) && hasSameModules (module, state))
    {
        const auto completeState = state.createCopy();
        addMissingParameters (module, completeState);
        module.restoreFromValueTree (completeState);
        return;
    }

    if (state.hasProperty (StateIds::Bypassed))
        module.setBypassed (state[StateIds::Bypassed], juce::sendNotification);

    if (auto* modulation = dynamic_cast<Modulation*> (&module); modulation != nullptr && state.hasProperty (StateIds::Intensity))
        if (const auto intensity = (float) state[StateIds::Intensity]; std::isfinite (intensity))
            modulation->setIntensity (intensity);

    if (auto* script = dynamic_cast<ScriptModule*> (&module))
    {
        script->restoreNodeValues (state);      // first, since controls may turn the same parameters
        script->restoreContent (state.getChildWithName (StateIds::Content));
    }

    for (int i = 0; i < module.getNumParameters(); ++i)
        if (const auto* value = state.getPropertyPointer (module.getIdentifierForParameterIndex (i)))
            if (const auto number = (float) *value; std::isfinite (number))
                module.setAttribute (i, number, juce::sendNotification);

    for (int i = 0; i < module.getNumChildProcessors(); ++i)
    {
        auto* child = module.getChildProcessor (i);
        const auto childState = state.getChildWithName (StateIds::ChildProcessors).getChildWithProperty (StateIds::ID, child->getId());

        if (childState[StateIds::Type].toString() == child->getType().toString())
            restoreModule (*child, childState);
    }
}

void UserPresetHandler::restoreModuleStates (const juce::ValueTree& modules) const
{
    const ScopedSoftBypassDisabler disabler (&mainController);

    for (const auto& state : modules)
        if (auto* module = Processor::findProcessorWithId (getRootProcessor (&mainController), state[StateIds::ID].toString()))
            if (state[StateIds::Type].toString() == module->getType().toString())
                restoreModule (*module, state);
}

} // namespace orva
