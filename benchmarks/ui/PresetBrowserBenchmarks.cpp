// A folder with ten thousand presets.

#include <cstdlib>
#include "benchmarks/support/OpenWindow.h"
#include "core/presets/PresetBrowserFileHelpers.h"
#include "tests/ui/WidgetTestInstance.h"
#include "ui/presets/PresetBrowserPanel.h"
#include "ui/tiles/FloatingTile.h"

namespace orva::bench
{

/** The home folder of somebody who collects presets. */
struct CollectorsHome
{
    CollectorsHome()
    {
        home.createDirectory();
        setenv ("HOME", home.getFullPathName().toRawUTF8(), 1);

        test::WidgetTestInstance instance;
        const auto root = instance.getUserPresetHandler().getPaths().getUserPresetFolder();
        const auto content = "<Preset Version=\"1.0\" Tags=\"Warm;Soft\" Notes=\"\">" + juce::String::repeatedString ("<Control id=\"Knob\" value=\"0.5\"/>", 40) + "</Preset>";

        for (int i = 0; i < 10000; ++i)
        {
            const auto folder = root.getChildFile ("Bank " + juce::String (i / 1000)).getChildFile ("Category " + juce::String (i / 100 % 10));
            folder.createDirectory();
            folder.getChildFile ("Preset " + juce::String (i) + PresetBrowserFileHelpers::extension).replaceWithText (content);
        }
    }

    ~CollectorsHome()       { home.deleteRecursively(); }

    const juce::File home = juce::File::createTempFile ("home");
};

struct ShownBrowser
{
    explicit ShownBrowser (MainController& instance) : tile (&instance, nullptr, juce::JSON::fromString (R"({"Type": "PresetBrowser"})"))
    {
        tile.setSize (800, 500);

        while (browser().getPresets() == nullptr)
            runMessages (1);
    }

    PresetBrowser& browser()    { return dynamic_cast<PresetBrowserPanel&> (*tile.getContent()).getBrowser(); }
    void draw()                 { tile.createComponentSnapshot (tile.getLocalBounds()); }

    FloatingTile tile;
};

/** For the first time in the process, until its lists are drawn. */
static void openPresetBrowser (benchmark::State& state)
{
    const CollectorsHome home;
    auto seconds = 0.0;     // another thread reads the files

    for (auto _ : state)
    {
        test::WidgetTestInstance instance;
        const auto start = juce::Time::getMillisecondCounterHiRes();

        ShownBrowser shown (instance);
        runMessages (1);
        shown.draw();
        seconds += (juce::Time::getMillisecondCounterHiRes() - start) / 1000.0;
    }

    state.counters["seconds"] = seconds / (double) state.iterations();
    atMost (state, "seconds", 0.3);
}
BENCHMARK (openPresetBrowser)->Iterations (5)->UseRealTime()->Unit (benchmark::kMillisecond);

/** One more letter in the search field, until the result is drawn. */
static void searchPresets (benchmark::State& state)
{
    const CollectorsHome home;
    test::WidgetTestInstance instance;
    ShownBrowser shown (instance);
    runMessages (1000);

    const juce::String text ("preset 123");
    int length = 0;

    for (auto _ : state)
    {
        shown.browser().search (text.substring (0, length = length % text.length() + 1));
        shown.draw();
    }

    atMost (state, cpuTime, 0.05);
}
BENCHMARK (searchPresets)->Iterations (20)->UseRealTime()->Unit (benchmark::kMillisecond);

} // namespace orva::bench
