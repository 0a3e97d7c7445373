#include <atomic>
#include <thread>
#include <doctest/doctest.h>
#include "assets/AssetData.h"
#include "core/controller/FontRegistry.h"
#include "core/controller/GlobalScriptCompileBroadcaster.h"

namespace orva::test
{

TEST_CASE ("embedded scripts are found by their exact name")
{
    GlobalScriptCompileBroadcaster scripts;
    CHECK_FALSE (scripts.getExternalScriptFromCollection ("Main.js").has_value());

    scripts.setExternalScripts ({ "ExternalScripts", {}, { { "Script", { { "FileName", "DesktopMain.js" }, { "Content", "var a;" } } } } });
    CHECK (scripts.getExternalScriptFromCollection ("{DEVICE}Main.js").value() == "var a;");
    CHECK_FALSE (scripts.getExternalScriptFromCollection ("desktopmain.js").has_value());

    const auto file = scripts.getExternalScriptFile (juce::File ("/scripts/A.js"));
    CHECK (scripts.getExternalScriptFile (juce::File ("/Scripts/a.js")) == file);
    CHECK (scripts.getExternalScriptFile (juce::File ("/scripts/B.js")) != file);
}

TEST_CASE ("custom fonts are found by id and style")
{
    const auto& file = assets::Oxygen_Sans_ttf;
    const juce::var data (file.data, file.size);

    FontRegistry fonts;
    fonts.loadCustomFonts ({ "CustomFonts", {}, { { "Font", { { "Data", data }, { "FontId", "Title" } } },
                                                  { "Font", { { "FontId", "Broken" } } },
                                                  { "Font", { { "Data", data }, { "FontId", "Late" } } } } });
    juce::StringArray names ("Title");
    fonts.fillWithCustomFonts (names);
    CHECK (names == juce::StringArray ("Title"));

    const auto plain = fonts.getFontFromString ("Title", 20.0f), bold = fonts.getFontFromString ("Title Bold", 20.0f);
    CHECK (plain.getHeight() == 20.0f);
    CHECK_FALSE (plain.isBold());
    CHECK (bold.isBold());
    CHECK (bold.getTypefaceName() == plain.getTypefaceName());
    CHECK (bold.getStringWidthFloat ("Hello") == plain.getStringWidthFloat ("Hello"));      // no installed font has taken its place

    fonts.setGlobalFont ("Title");
    CHECK (fonts.getFontFromString ("Default", 50.0f).getHeight() == 14.0f);
}

TEST_CASE ("a font that the system hasn't is replaced whole, with the height and the styles of the other one")
{
    const juce::Font replacement (20.0f);
    const auto missing = FontRegistry().getFontFromString ("Nowhere Bold", 20.0f);
    CHECK (missing.getAscent() == replacement.getAscent());
    CHECK (missing.getStringWidthFloat ("Hello") == replacement.boldened().getStringWidthFloat ("Hello"));
}

TEST_CASE ("scripts draw with the global font on their thread while it changes")
{
    FontRegistry fonts;
    std::atomic<bool> isDone { false };

    std::thread drawing ([&]
    {
        while (! isDone)
            fonts.getFontFromString ("Default", 14.0f);
    });

    for (int i = 0; i < 50000; ++i)
        fonts.setGlobalFont (i % 2 == 0 ? "Oxygen" : "");

    isDone = true;
    drawing.join();
    CHECK (fonts.getFontFromString ("Default", 14.0f).getTypefaceName() == juce::Font::getDefaultSansSerifFontName());
}

} // namespace orva::test
