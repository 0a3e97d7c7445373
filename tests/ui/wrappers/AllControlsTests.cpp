#include "AllModulesData.h"
#include "base/interface/PanelTypes.h"
#include "tests/scripting/EmbeddedInstrument.h"
#include "tests/ui/wrappers/ScriptedInterface.h"
#include "ui/tiles/FloatingTile.h"
#include "ui/tiles/PanelFactory.h"

#include <doctest/doctest.h>

using namespace orva;

TEST_CASE ("the test instrument shows every kind of control, and every panel that is built")
{
    test::ScriptedInterface f (R"(include ("Interface.js");)", test::expandScripts (allmodules::externalFiles));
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
