#include <doctest/doctest.h>
#include "base/checked/CheckedInput.h"
#include "core/pools/FrontendHandler.h"
#include "core/presets/PresetBrowserFileHelpers.h"
#include "core/presets/UserPresetHandler.h"
#include "core/tree/ScriptModule.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "tests/support/RandomTest.h"

using namespace orva;
using namespace orva::test;

namespace
{

struct Product : PlayedInstrument
{
    Product()
    {
        FrontendHandler::writeSampleFolderLink (juce::File (ORVA_SAMPLES));
        plugin = createFrontendProcessor();
    }

    int numOutputs() const override                                  { return plugin->getTotalNumOutputChannels(); }
    void prepare (double sampleRate, int largestBlock) override      { plugin->prepareToPlay (sampleRate, largestBlock); }
    void process (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi) override    { plugin->processBlock (audio, midi); }

    UserPresetHandler& getPresets()                                  { return plugin->getUserPresetHandler(); }

    std::unique_ptr<FrontendProcessor> plugin;
};

} // namespace

TEST_CASE ("the factory presets set every control, and have tags and notes")
{
    Product product;
    auto& presets = product.getPresets();
    const auto files = PresetBrowserFileHelpers::findPresets (product.plugin.get(), presets.getUserPresetFolder(), true);
    CHECK (files.size() >= 20);

    for (const auto& file : files)
    {
        CAPTURE (file.getFileName().toStdString());
        CHECK (PresetBrowserFileHelpers::getTags (file).size() > 0);
        CHECK (PresetBrowserFileHelpers::getNotes (file).isNotEmpty());
        REQUIRE (presets.loadUserPresetFile (file));

        const auto stored = juce::ValueTree::fromXml (*checked::parseXml (file.loadFileAsString())).getChildWithName ("Content");
        const auto present = presets.createUserPresetTree().getChildWithName ("Content");
        int numControls = 0;

        for (const auto& control : present)
        {
            if (control["type"].toString() != "ScriptSlider")
                continue;

            const auto value = stored.getChildWithProperty ("id", control["id"])["value"];
            CHECK (static_cast<double> (value) == doctest::Approx (static_cast<double> (control["value"])));
            ++numControls;
        }

        CHECK (numControls == stored.getNumChildren());
    }
}

TEST_CASE ("presets are loaded at random while notes sound")
{
    Product product;
    auto& presets = product.getPresets();

    playAtRandom (product,
                  { { "load another preset", [&] (juce::Random& random) { presets.loadAdjacentUserPreset (random.nextBool(), random.nextBool()); } } },
                  { .actionsPerSecond = 4.0 });
}
