#include "AllModulesData.h"
#include "base/compression/Dictionaries.h"
#include "base/interface/PanelTypes.h"
#include "tests/ui/wrappers/ScriptedInterface.h"
#include "ui/tiles/FloatingTile.h"
#include "ui/tiles/PanelFactory.h"

#include <doctest/doctest.h>

using namespace orva;

/** The script of the instrument that holds everything once. */
static juce::String getScriptOfTestInstrument()
{
    juce::ValueTree preset;
    zstd::ZCompressor<PresetDictionaryProvider> compressor;
    REQUIRE (compressor.expand (juce::MemoryBlock (allmodules::preset.data, allmodules::preset.size), preset).wasOk());

    const std::function<juce::String (const juce::ValueTree&)> find = [&] (const juce::ValueTree& tree) -> juce::String
    {
        juce::String script = tree["Script"];

        for (int i = 0; i < tree.getNumChildren() && script.isEmpty(); ++i)
            script = find (tree.getChild (i));

        return script;
    };

    return find (preset);
}

TEST_CASE ("the test instrument shows every kind of control, and every panel that is built")
{
    test::ScriptedInterface f (getScriptOfTestInstrument());
    juce::StringArray kinds;

    for (auto* control : f.script.getScriptingContent()->getComponents())
    {
        kinds.addIfNotAlreadyThere (control->getObjectName().toString());
        CHECK (f.interface->findWidget (control->getName().toString()) != nullptr);
    }

    CHECK (kinds.size() == 11);

    for (const auto& panel : panelTypes)
    {
        // This one holds the interface itself: the product's editor shows it.
        if (findPanelCreator (panel.id) == nullptr || juce::String (panel.id) == "InterfacePanel")
            continue;

        CAPTURE (std::string (panel.id));
        CHECK (f.get<FloatingTile> (panel.id).getContent()->getIdentifierForBaseClass().toString() == panel.id);
    }
}
