#pragma once

#include <doctest/doctest.h>
#include "core/midi/MidiProcessorChain.h"
#include "core/presets/UserPresetHandler.h"
#include "core/synth/ModulatorSynthChain.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "scripting/processors/JavascriptMidiProcessor.h"
#include "tests/support/AddModule.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/Messages.h"

namespace orva::test
{

/** An instrument's files have scripts, and these declare the controls. */
inline void removeInterfaces (juce::ValueTree tree)
{
    tree.removeChild (tree.getChildWithName ("UIData"), nullptr);

    for (auto child : tree)
        removeInterfaces (child);
}

inline FrontendProcessor::Stream noPool()       { return std::make_unique<juce::MemoryInputStream> ("", 0, false); }

/** A plug-in with these modules. */
inline std::unique_ptr<FrontendProcessor> createPlugin (const juce::ValueTree& modules, FrontendProcessor::Stream audioFiles = noPool(), FrontendProcessor::Stream sampleMaps = noPool())
{
    removeInterfaces (modules);

    const juce::MessageManagerLock lock;
    auto plugin = std::make_unique<FrontendProcessor> (modules, noPool(), std::move (audioFiles), std::move (sampleMaps), noPool(), nullptr);
    JavascriptProcessor::compileAllScripts (*plugin);
    plugin->scriptsHaveRun();
    return plugin;
}

inline std::unique_ptr<FrontendProcessor> createPlugin (const ModulatorSynthChain& root)      { return createPlugin (root.exportAsValueTree()); }

/** Until a preset that was chosen is there. */
inline void waitForState (MainController& instance)
{
    REQUIRE (waitUntil ([&] { return instance.getUserPresetHandler().getInstrumentState().findSource().isPresent(); }));
}

/** Adds a module with a script. The second text is the body of its "onNoteOn". */
inline void addScript (MainController& instance, ModulatorSynthChain& root, const juce::String& id, const juce::String& onInit, const juce::String& onNoteOn = {})
{
    auto script = std::make_unique<JavascriptMidiProcessor> (&instance, id);
    script->getSnippet (0)->setText (onInit);

    if (onNoteOn.isNotEmpty())
        script->getSnippet (1)->setText ("function onNoteOn() { " + onNoteOn + " }");

    root.getMidiProcessorChain().getHandler()->add (std::move (script), nullptr);
}

/** A plug-in with two synthesisers, and with the interface that a script declares in "onInit", if there is one. */
inline std::unique_ptr<FrontendProcessor> createTestInstrument (const juce::String& interfaceScript = {}, const juce::String& onNoteOn = {})
{
    createFrontendProcessor();      // registers the modules

    HeadlessInstance instance;
    auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 8));

    for (auto* id : { "First", "Second" })
        addModule (root, "SineSynth", id);

    if (interfaceScript.isNotEmpty())
        addScript (instance, root, "Interface", "Content.makeFrontInterface (600, 400);" + interfaceScript, onNoteOn);

    return createPlugin (root);
}

} // namespace orva::test
