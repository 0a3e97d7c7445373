// A folder with ten thousand presets.

#include "benchmarks/support/Limits.h"
#include "core/presets/PresetBrowserFileHelpers.h"
#include "tests/support/Messages.h"
#include "tests/support/TestHome.h"
#include "tests/ui/panels/PanelFixture.h"
#include "ui/presets/PresetBrowserPanel.h"

namespace orva::bench
{

struct TenThousandPresets : test::WidgetTestInstance
{
    TenThousandPresets()
    {
        const auto root = getUserPresetHandler().getUserPresetFolder();
        const auto content = "<Preset Version=\"1.0\" Tags=\"Warm;Soft\" Notes=\"\">" + juce::String::repeatedString ("<Control id=\"Knob\" value=\"0.5\"/>", 40) + "</Preset>";

        if (root.getChildFile ("Bank 9").exists())
            return;

        for (int i = 0; i < 10000; ++i)
        {
            const auto folder = root.getChildFile ("Bank " + juce::String (i / 1000)).getChildFile ("Category " + juce::String (i / 100 % 10));
            folder.createDirectory();
            folder.getChildFile ("Preset " + juce::String (i) + PresetBrowserFileHelpers::extension).replaceWithText (content);
        }
    }
};

using Fixture = test::PanelFixture<PresetBrowserPanel, TenThousandPresets>;

/** Until its lists are there, and a picture of it. */
static void openPresetBrowser (benchmark::State& state)
{
    for (auto _ : state)
    {
        state.PauseTiming();
        auto instance = std::make_unique<TenThousandPresets>();
        state.ResumeTiming();

        {
            FloatingTile tile (instance.get(), nullptr, juce::JSON::fromString (R"({"Type": "PresetBrowser"})"));
            tile.setSize (800, 500);
            auto& browser = dynamic_cast<PresetBrowserPanel&> (*tile.getContent()).getBrowser();
            test::waitUntil ([&] { return browser.getPresets() != nullptr; });
            tile.createComponentSnapshot (tile.getLocalBounds());
            state.PauseTiming();
        }

        instance.reset();
        state.ResumeTiming();
    }

    atMost (state, cpuTime, 0.3);
}
BENCHMARK (openPresetBrowser)->Iterations (5)->UseRealTime()->Unit (benchmark::kMillisecond);

/** One more letter, until the result is drawn. */
static void searchPresets (benchmark::State& state)
{
    Fixture f ({ 800, 500 }, R"({"Type": "PresetBrowser"})");
    test::waitUntil ([&] { return f.panel().getBrowser().getPresets() != nullptr; });
    test::pumpMessages (1500);
    const juce::String text ("preset 123");
    int length = 0;

    for (auto _ : state)
    {
        f.panel().getBrowser().search (text.substring (0, length = length % text.length() + 1));
        f.window.takePicture();
    }

    atMost (state, cpuTime, 0.05);
}
BENCHMARK (searchPresets)->Iterations (20)->Unit (benchmark::kMillisecond);

} // namespace orva::bench
