#include "core/controller/MainController.h"
#include "core/presets/UserPresetHandler.h"
#include "tests/support/Messages.h"
#include "tests/ui/gallery/Gallery.h"
#include "ui/presets/PresetBrowserModalWindow.h"
#include "ui/presets/PresetBrowserPanel.h"
#include "ui/tiles/FloatingTile.h"

using namespace orva;

TEST_CASE ("gallery: the preset browser")
{
    test::Gallery gallery (1240, 400);
    auto& presets = gallery.instance.getUserPresetHandler();
    presets.setTagList ({ "Warm", "Bright", "Soft" });

    const auto getFile = [&] (const juce::String& path) { return presets.getPaths().getUserPresetFolder().getChildFile (path + ".preset"); };

    for (auto* path : { "Keys/Pads/Cloud", "Keys/Pads/Warm Air", "Keys/Leads/Knife", "Bass/Deep/Warmth" })
    {
        getFile (path).getParentDirectory().createDirectory();
        getFile (path).replaceWithText ("<Preset Tags=\"Soft\" Notes=\"For slow chords\"/>");
    }

    presets.setCurrentPresetFile (getFile ("Keys/Pads/Cloud"));

    const auto layout = juce::JSON::fromString (R"({"Type": "PresetBrowser"})");
    gallery.add<FloatingTile> ({ 10, 10, 600, 380 }, &gallery.instance, nullptr, layout);
    auto& asking = gallery.add<FloatingTile> ({ 630, 10, 600, 380 }, &gallery.instance, nullptr, layout);
    auto& browser = dynamic_cast<PresetBrowserPanel&> (*asking.getContent()).getBrowser();
    browser.toggleFavorite (getFile ("Keys/Pads/Cloud"));
    browser.getModalWindow().pushAction ({ .kind = PresetBrowser::PendingAction::Delete, .source = getFile ("Keys/Pads/Cloud"), .columnIndex = 2 });

    CHECK (test::waitUntil ([&] { return browser.getPresets() != nullptr; }));
    test::pumpMessages (50);
    gallery.check ("preset_browser");
}
