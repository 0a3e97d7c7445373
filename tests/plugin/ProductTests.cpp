#include <doctest/doctest.h>

#include "core/presets/UserPresetHandler.h"
#include "core/synth/ModulatorSynthChain.h"
#include "core/tree/ProcessorIterator.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "scripting/content/Content.h"
#include "scripting/content/components/ScriptPanel.h"
#include "scripting/processors/JavascriptMidiProcessor.h"
#include "tests/support/Messages.h"

namespace orva::test
{

TEST_CASE ("the product's scripts run without an error, and its knobs start where they are meant to")
{
    const auto plugin = createFrontendProcessor();
    int numScripts = 0;

    for (Processor::Iterator<JavascriptProcessor> scripts (plugin->getMainSynthChain()); auto* script = scripts.getNextProcessor(); ++numScripts)
        CHECK (script->getLastResult().getErrorMessage() == "");

    CHECK (numScripts == 2);

    const auto& parameters = plugin->getParameters();
    REQUIRE (parameters.size() >= 8);
    CHECK (parameters[0]->getName (100) == "Tone");
    CHECK (parameters[0]->getValue() == doctest::Approx (0.5f));
}

TEST_CASE ("the menu offers the factory's presets, and the present sound under the name that is typed")
{
    const auto plugin = createFrontendProcessor();
    const std::unique_ptr<juce::AudioProcessorEditor> editor (plugin->createEditor());
    auto* script = Processor::Iterator<JavascriptMidiProcessor> (plugin->getMainSynthChain()).getNextProcessor();
    const auto find = [&] (const char* name) { return script->getScriptingContent()->getComponentWithName (name); };
    const auto newName = find ("NewName"), presetName = find ("PresetName");
    REQUIRE (newName != nullptr);
    REQUIRE (presetName != nullptr);

    const auto isOffered = [&] (const char* preset)
    {
        const auto menu = presetName->getPropertyByIndex (ScriptingApi::ScriptPanel::Index::popupMenuItems).toString();
        return juce::StringArray::fromLines (menu).contains (preset);
    };

    CHECK (waitUntil ([&] { return isOffered ("Factory Fresh"); }));

    newName->setValue ("Late Evening");
    script->controlCallback (newName.get(), "Late Evening");

    CHECK (waitUntil ([&] { return isOffered ("Late Evening"); }));
    CHECK (plugin->getUserPresetHandler().getCurrentPresetFile().getFileNameWithoutExtension() == "Late Evening");
}

} // namespace orva::test
