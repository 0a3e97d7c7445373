#include "plugin/StateChunk.h"

#include "base/checked/CheckedInput.h"
#include "core/controller/ScopedSoftBypassDisabler.h"
#include "core/macros/MacroManager.h"
#include "core/synth/ModulatorSynthChain.h"
#include "core/tree/ProcessorIterator.h"
#include "core/tree/ScriptModule.h"
#include "plugin/FrontendProcessor.h"
#include "plugin/HostControls.h"

namespace orva
{

namespace ChunkIds
{
    static const juce::Identifier ControlData ("ControlData"), Modules ("Modules"), MidiAutomation ("MidiAutomation"), MPEData ("MPEData"),
                                  MidiChannelFilterData ("MidiChannelFilterData"), Program ("Program"), HostTempo ("HostTempo"),
                                  InterfaceData ("InterfaceData"), OwnerOfValues ("Processor"), Content ("Content"), Script ("Script"),
                                  UIData ("UIData"), EditorStates ("EditorStates"), Type ("Type"), ID ("ID"), Bypassed ("Bypassed"),
                                  ChildProcessors ("ChildProcessors");
}

/** While it lives, audio blocks are silent and all deferred work runs at once. */
class ScopedStateRestore
{
public:
    explicit ScopedStateRestore (FrontendProcessor& p) : processor (p), previous (processor.beginStateRestore())
    {
        // Work on the tree that has begun elsewhere comes to its end first. It may want the message lock, which this thread
        // holds, so the wait has a limit.
        processor.getSampleManager().waitForDeferredCalls (1000);
        processor.getMainSynthChain()->resetVoicesNow();
    }

    ~ScopedStateRestore()    { processor.getKillStateHandler().setStateRestoreActive (previous); }

private:
    FrontendProcessor& processor;
    const bool previous;
};

//==============================================================================
void StateChunk::write (juce::MemoryBlock& data) const
{
    auto& root = *processor.getMainSynthChain();
    const auto& automation = processor.getMacroManager().getMidiControlAutomationHandler();

    juce::ValueTree state (ChunkIds::ControlData);
    state.setProperty (ChunkIds::MidiChannelFilterData, root.getChannelFilter().exportData(), nullptr);
    state.setProperty (ChunkIds::Program, processor.currentProgram, nullptr);
    state.setProperty (ChunkIds::HostTempo, processor.tempoOverride.load(), nullptr);

    processor.hostControls->applyNow();     // what the host has set since the last block

    state.appendChild (exportModules(), nullptr);
    state.appendChild (automation.exportAsValueTree(), nullptr);
    state.appendChild (exportInterfaces(), nullptr);
    state.appendChild (automation.getMPEData().exportAsValueTree(), nullptr);
    root.saveMacrosToValueTree (state);

    juce::MemoryOutputStream output (data, false);
    state.writeToStream (output);
}

void StateChunk::read (const void* data, int numBytes)
{
    // The host's thread is not the one on which timers run.
    const juce::MessageManagerLock messageLock;
    const auto wasHidden = std::exchange (processor.updater.interfaceHidden, false);

    if (wasHidden)
        processor.updateSuspendState();

    {
        const ScopedStateRestore silence (processor);
        restore (checked::readValueTree (data, (size_t) juce::jmax (0, numBytes)));
    }

    if (wasHidden)
        processor.updater.suspendSoon();
}

void StateChunk::restore (const juce::ValueTree& state)
{
    auto& root = *processor.getMainSynthChain();
    auto& automation = processor.getMacroManager().getMidiControlAutomationHandler();

    // Assignments and macros point at modules, so these come first.
    restoreModules (state.getChildWithName (ChunkIds::Modules));
    restoreInterfaces (state.getChildWithName (ChunkIds::InterfaceData));
    automation.restoreFromValueTree (state.getChildWithName (ChunkIds::MidiAutomation));
    automation.getMPEData().restoreFromValueTree (state.getChildWithName (ChunkIds::MPEData));

    if (state.getChildWithName ("macro_controls").isValid())
        root.loadMacrosFromValueTree (state);

    processor.currentProgram = state.getProperty (ChunkIds::Program, 0);
    processor.tempoOverride = (double) state.getProperty (ChunkIds::HostTempo, -1.0);
    processor.channelData = state.getProperty (ChunkIds::MidiChannelFilterData, -1);

    if (processor.channelData != -1)
        root.setChannelFilter (processor.channelData);
}

//==============================================================================
/** Without what belongs to the editors of instrument makers, without scripts, which are the instrument's own, and without what the
    chunk holds beside the modules. */
static void removeForeignParts (juce::ValueTree module)
{
    module.removeProperty (ChunkIds::Script, nullptr);

    for (const auto& id : { ChunkIds::EditorStates, ChunkIds::MidiAutomation, ChunkIds::MPEData, ChunkIds::UIData, juce::Identifier ("macro_controls") })
        module.removeChild (module.getChildWithName (id), nullptr);

    for (auto child : module.getChildWithName (ChunkIds::ChildProcessors))
        removeForeignParts (child);
}

/** With an interface its controls hold what the user can change, and its script names the modules that have more. Without one
    everything counts. */
juce::ValueTree StateChunk::exportModules() const
{
    juce::ValueTree modules (ChunkIds::Modules);
    const auto add = [&modules] (const Processor& module)
    {
        const auto tree = module.exportAsValueTree();
        removeForeignParts (tree);
        modules.appendChild (tree, nullptr);
    };

    const auto interfaces = JavascriptMidiProcessor::findFrontModules (processor);

    if (interfaces.empty())
        add (*processor.getMainSynthChain());

    for (auto* script : interfaces)
        for (const auto& id : script->getModulesInUserPreset())
            if (const auto* module = Processor::findProcessorWithId (processor.getMainSynthChain(), id))
                add (*module);

    return modules;
}

juce::ValueTree StateChunk::exportInterfaces() const
{
    juce::ValueTree interfaces (ChunkIds::InterfaceData);

    for (auto* script : JavascriptMidiProcessor::findFrontModules (processor))
    {
        auto values = script->exportContent();
        values.setProperty (ChunkIds::OwnerOfValues, script->getId(), nullptr);
        interfaces.appendChild (values, nullptr);
    }

    return interfaces;
}

void StateChunk::restoreInterfaces (const juce::ValueTree& interfaces)
{
    for (auto* script : JavascriptMidiProcessor::findFrontModules (processor))
        if (const auto values = interfaces.getChildWithProperty (ChunkIds::OwnerOfValues, script->getId()); values.isValid())
            script->restoreContent (values);
}

static bool hasSameModules (const Processor& module, const juce::ValueTree& state)
{
    const auto children = state.getChildWithName (ChunkIds::ChildProcessors);

    if (state[ChunkIds::ID].toString() != module.getId() || state[ChunkIds::Type].toString() != module.getType().toString()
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

/** A state never changes which modules and scripts the instrument has: one of another version only gives its values to the modules
    that both have. */
static void restoreModule (Processor& module, const juce::ValueTree& state)
{
    if (! containsScript (module) && hasSameModules (module, state))
    {
        module.restoreFromValueTree (state);
        return;
    }

    if (state.hasProperty (ChunkIds::Bypassed))
        module.setBypassed (state[ChunkIds::Bypassed], juce::sendNotification);

    if (auto* script = dynamic_cast<ScriptModule*> (&module))
        script->restoreContent (state.getChildWithName (ChunkIds::Content));

    for (int i = 0; i < module.getNumParameters(); ++i)
        if (const auto* value = state.getPropertyPointer (module.getIdentifierForParameterIndex (i)))
            if (const auto number = (float) *value; std::isfinite (number))
                module.setAttribute (i, number, juce::sendNotification);

    for (int i = 0; i < module.getNumChildProcessors(); ++i)
    {
        auto* child = module.getChildProcessor (i);
        const auto childState = state.getChildWithName (ChunkIds::ChildProcessors).getChildWithProperty (ChunkIds::ID, child->getId());

        if (childState[ChunkIds::Type].toString() == child->getType().toString())
            restoreModule (*child, childState);
    }
}

void StateChunk::restoreModules (const juce::ValueTree& modules)
{
    const ScopedSoftBypassDisabler disabler (&processor);

    for (const auto& state : modules)
        if (auto* module = Processor::findProcessorWithId (processor.getMainSynthChain(), state[ChunkIds::ID].toString()))
            if (state[ChunkIds::Type].toString() == module->getType().toString())
                restoreModule (*module, state);
}

} // namespace orva
