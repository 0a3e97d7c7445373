#pragma once

#include "core/midi/MidiProcessorChain.h"
#include "core/synth/ModulatorSynthChain.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "scripting/processors/JavascriptMidiProcessor.h"
#include "tests/support/HeadlessInstance.h"

namespace orva::test
{

/** A plug-in with two synthesisers, and with the interface that a script declares in "onInit", if there is one. */
inline std::unique_ptr<FrontendProcessor> createTestInstrument (const juce::String& interfaceScript = {})
{
    createFrontendProcessor();      // registers the modules

    HeadlessInstance instance;
    auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 8));

    for (auto* id : { "First", "Second" })
        root.getHandler()->add (root.getFactoryType()->createProcessorByType ("SineSynth", id), nullptr);

    if (interfaceScript.isNotEmpty())
    {
        auto script = std::make_unique<JavascriptMidiProcessor> (&instance, "Interface");
        script->getSnippet (0)->setText ("Content.makeFrontInterface (600, 400);" + interfaceScript, true);
        root.getMidiProcessorChain().getHandler()->add (std::move (script), nullptr);
    }

    const auto noPool = [] { return std::make_unique<juce::MemoryInputStream> ("", 0, false); };
    const juce::MessageManagerLock lock;
    return std::make_unique<FrontendProcessor> (root.exportAsValueTree(), noPool(), noPool(), noPool(), noPool(), nullptr);
}

} // namespace orva::test
