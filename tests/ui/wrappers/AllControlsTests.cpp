#include "AllModulesData.h"
#include "base/interface/PanelTypes.h"
#include "core/tree/ProcessorIterator.h"
#include "sampler/Sampler.h"
#include "tests/scripting/EmbeddedInstrument.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/ui/AllModules.h"
#include "tests/ui/wrappers/ScriptedInterface.h"
#include "ui/InterfaceParts.h"
#include "ui/panels/processor/PanelWithProcessorConnection.h"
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
        const auto* content = f.get<FloatingTile> (panel.id).getContent();
        CHECK (content->getIdentifierForBaseClass().toString() == panel.id);

        // Mistakes in settings are told without a panel that could be asked, so its row in panelTypes has to name all that there are.
        juce::StringArray settings;

        for (int i = FloatingTileContent::numContentProperties; i < content->getNumDefaultableProperties(); ++i)
        {
            const auto id = content->getDefaultablePropertyId (i);
            const auto value = content->getDefaultProperty (i).isVoid() ? content->toDynamicObject()[id] : content->getDefaultProperty (i);
            settings.add (id + (value.isBool() ? "?" : value.isInt() || value.isDouble() ? "#" : ""));
        }

        CHECK (settings.joinIntoString (" ") == panel.settings);
    }
}

TEST_CASE ("the panels of the test instrument show the modules that they name")
{
    ControllerParts parts;
    addInterfaceParts (parts);
    addSamplerParts (parts);
    test::HeadlessInstance instance (std::move (parts));
    auto& root = test::loadAllModules (instance);

    TypedProcessorList<JavascriptMidiProcessor> scripts (&root);
    ScriptContentComponent interface (scripts.getNextProcessor());
    interface.setSize (860, 900);
    int numConnected = 0;

    for (const auto& panel : panelTypes)
    {
        CAPTURE (std::string (panel.id));

        if (auto* tile = dynamic_cast<FloatingTile*> (interface.findWidget (panel.id)))
        {
            if (auto* content = dynamic_cast<PanelWithProcessorConnection*> (tile->getContent()))
            {
                CHECK (content->getConnectedContent() != nullptr);
                ++numConnected;
            }
        }
    }

    CHECK (numConnected == 10);

    // A panel that forgets to set one of its colours has this one.
    test::OffscreenWindow window (interface);
    const auto picture = window.takePicture();
    const juce::Image::BitmapData pixels (picture, juce::Image::BitmapData::readOnly);
    int numPink = 0;

    for (int y = 0; y < picture.getHeight(); ++y)
        for (int x = 0; x < picture.getWidth(); ++x)
            numPink += pixels.getPixelColour (x, y) == juce::Colours::pink ? 1 : 0;

    CHECK (numPink == 0);
}
