/*
 * Runs the whole product as a host would and checks what a player notices: scripts without errors,
 * notes that last while the disk is held up, presets and projects that bring the sound back, and
 * tabs that open their pages. The tests with an editor click at fixed coordinates in an off-screen
 * window, then wait for a condition, since the effect of a click may come later. Several instances
 * within a test share the preset files on the disk, so a test that rewrites one puts its text
 * back.
 */
#include <doctest/doctest.h>

#include "core/controller/SampleManager.h"
#include "core/pools/FrontendHandler.h"
#include "core/presets/UserPresetHandler.h"
#include "core/synth/ModulatorSynthChain.h"
#include "core/tree/ProcessorIterator.h"
#include "modules/effects/CurveEq.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "scripting/content/Content.h"
#include "scripting/processors/JavascriptMidiProcessor.h"
#include "tests/plugin/Piano.h"
#include "tests/support/Messages.h"
#include "tests/support/OffscreenWindow.h"
#include "ui/presets/PresetBrowser.h"

namespace orva::test
{

TEST_CASE ("the product's scripts run without an error, and its knobs start where they are meant to")
{
    const auto plugin = createFrontendProcessor();
    int numScripts = 0;

    for (Processor::Iterator<JavascriptProcessor> scripts (plugin->getMainSynthChain()); auto* script = scripts.getNextProcessor(); ++numScripts)
    {
        CHECK (script->getLastResult().getErrorMessage() == "");
        CHECK (script->getSnippet (1)->getText().isNotEmpty());
    }

    // The exact number also keeps the loop from passing because it found no scripts at all.
    CHECK (numScripts == 3);

    const auto& parameters = plugin->getParameters();
    REQUIRE (parameters.size() >= 8);
    // Other tests here reach this knob as parameter 0, so its position matters as well as its
    // name.
    CHECK (parameters[0]->getName (100) == "Tone");
    CHECK (parameters[0]->getValue() == doctest::Approx (0.5f));
}

/** Keeps the sample-loading thread from reading, as on a busy machine. */
struct StuckDisk : SampleThreadPool::Job
{
    explicit StuckDisk (MainController& instance) : Job ("Stuck")
    {
        instance.getSampleManager().getThreadPool().addJob (this);
        // Returns only when the job is running, so from here on the thread is occupied and later
        // jobs have to wait.
        REQUIRE (waitUntil ([this] { return isRunning(); }));
    }

    ~StuckDisk() override
    {
        // The loop in runJob() ends only on this request, so it comes before retire(). Both belong
        // in this destructor, because runJob() must not run once this part of the object is gone.
        requestStop();
        retire();
    }

    Status runJob() override
    {
        while (! shouldStop())
            juce::Thread::sleep (1);

        return Status::finished;
    }
};

TEST_CASE ("hosts may render a fifth of a second at once, before anything is read from the disk, and no note ends early")
{
    Piano piano;
    piano.play (0.1);
    // Has to follow the first call of play(), which switches the instance to non-realtime when it
    // prepares it.
    piano.plugin->setNonRealtime (false);

    // Keys 28 to 100 in steps of 4 are 19 notes, the least number of voices expected below. They
    // stay in the MIDI buffer until the first burst, when the disk is already stuck.
    for (int key = 28; key <= 100; key += 4)
        piano.press (key, 100);

    const auto countVoices = [&] { return piano.plugin->getMainSynthChain()->countActiveVoices(); };
    int numVoices = 0;

    for (int burst = 0; burst < 6; ++burst)
    {
        CAPTURE (burst);

        {
            // Lives until the end of this scope, so all 20 blocks, a fifth of a second, are
            // rendered without a read from the disk.
            const StuckDisk disk (*piano.plugin);
            piano.play (0.01);
            // Counted once, after the first block with the notes. The later bursts are compared
            // with this number, so a voice that ends in any of them is noticed.
            numVoices = burst == 0 ? countVoices() : numVoices;
            piano.play (0.19);
        }

        CHECK (numVoices >= 19);
        // Nothing has been released, so a smaller number means that a note ended early.
        CHECK (countVoices() == numVoices);

        // All that was asked for has been read when a job that came later runs.
        const StuckDisk last (*piano.plugin);
    }
}

/** Leaves pictures in the folder that the environment names with ORVA_PICTURES, for whoever works on the look. */
static void takePictures (OffscreenWindow& window, const juce::String& name)
{
    const auto* folder = std::getenv ("ORVA_PICTURES");

    if (folder == nullptr)
        return;

    pumpMessages (300);

    for (const auto scale : { 1, 2 })
    {
        const auto file = juce::File (folder).getChildFile (name + juce::String (scale) + ".png");
        // A FileOutputStream writes at the end of a file that exists, so an old picture has to go
        // first.
        file.deleteFile();
        juce::FileOutputStream stream (file);
        juce::PNGImageFormat().writeImageToStream (window.takePicture (static_cast<float> (scale)), stream);
    }
}

// Searches depth first, and looks at each child before the components inside it. The parent itself
// isn't tested, and the result is null if there is no browser below it.
static PresetBrowser* findBrowser (juce::Component& parent)
{
    for (auto* child : parent.getChildren())
    {
        if (auto* browser = dynamic_cast<PresetBrowser*> (child))
            return browser;

        if (auto* browser = findBrowser (*child))
            return browser;
    }

    return nullptr;
}

TEST_CASE ("a click on the preset's name opens a browser with the factory's presets, and the present sound is saved under the name that is typed")
{
    FrontendHandler::writeSampleFolderLink (juce::File (ORVA_SAMPLES));
    const auto plugin = createFrontendProcessor();
    const std::unique_ptr<juce::AudioProcessorEditor> editor (plugin->createEditor());
    // The order of these three matters at the end: the window goes first, then the editor that it
    // shows, then the plugin that the editor belongs to.
    OffscreenWindow window (*editor);
    pumpMessages (100);
    window.click (*editor, { 718.0f, 35.0f });
    REQUIRE (waitUntil ([&] { return findBrowser (*editor) != nullptr; }));

    // Needs an open browser, because the result of findBrowser() is used without a test. A browser
    // that has no list yet counts as not offering the name.
    const auto isOffered = [&] (const juce::String& name)
    {
        const auto presets = findBrowser (*editor)->getPresets();
        return presets != nullptr && std::any_of (presets->begin(), presets->end(), [&] (const auto& p) { return p.file.getFileNameWithoutExtension() == name; });
    };

    CHECK (waitUntil ([&] { return isOffered ("Factory Fresh"); }));
    takePictures (window, "Presets");

    auto* script = Processor::Iterator<JavascriptMidiProcessor> (plugin->getMainSynthChain()).getNextProcessor();
    const auto newName = script->getScriptingContent()->getComponentWithName ("NewName");
    REQUIRE (newName != nullptr);

    const auto type = [&] (const juce::String& name)
    {
        // The value is set before the callback is called by hand, so the script finds the same
        // name in the component and in the argument.
        newName->setValue (name);
        script->controlCallback (newName.get(), name);
    };

    // A click on "Cancel" ends the typing first.
    const juce::Point saveButton (499.0f, 35.0f);
    window.click (*editor, saveButton);
    REQUIRE (waitUntil ([&] { return newName->isShowing(); }));
    type ("Early Morning");
    // The same spot is clicked again while the name is being typed, which has to drop "Early
    // Morning" and hide the field.
    window.click (*editor, saveButton);
    CHECK (waitUntil ([&] { return ! newName->isShowing(); }));

    type ("Late Evening");
    CHECK (waitUntil ([&] { return isOffered ("Late Evening"); }));
    // Asked only after the later name has appeared, so that a save of the first one would have had
    // time to show up too.
    CHECK_FALSE (isOffered ("Early Morning"));

    const auto getLoadedPreset = [&] { return plugin->getUserPresetHandler().getCurrentPresetFile(); };
    const auto getSaved = [&] (const juce::String& name) { return plugin->getUserPresetHandler().getPaths().getUserPresetFolder().getChildFile ("My Presets/Saved/" + name + ".preset"); };
    CHECK (getLoadedPreset() == getSaved ("Late Evening"));

    // Whoever goes on to the next preset has named the one before.
    const auto getTone = [&] { return plugin->getParameters()[0]->getValue(); };
    // An unusual value marks this sound, so that it can be recognised after another preset has
    // been loaded.
    plugin->getParameters()[0]->setValue (0.11f);
    window.click (*editor, saveButton);
    REQUIRE (waitUntil ([&] { return newName->isShowing(); }));
    type ("Last Song");
    // Goes on to the next preset without another click on the save button. The name must then be
    // offered, while the knob and the current file already belong to a different preset.
    window.click (*editor, { 879.0f, 35.0f });
    REQUIRE (waitUntil ([&] { return isOffered ("Last Song"); }));
    CHECK (getTone() != doctest::Approx (0.11f));
    CHECK (getLoadedPreset().getFileName() != "Last Song.preset");
    // Loading the file brings 0.11 back only if the sound was saved before the next preset
    // replaced it.
    REQUIRE (plugin->getUserPresetHandler().loadUserPresetFile (getSaved ("Last Song")));
    CHECK (waitUntil ([&] { return getTone() == doctest::Approx (0.11f); }));
}

TEST_CASE ("a new instance has the name of the preset that it sounds like, as long as the player's own file has these values")
{
    const auto getName = [] (FrontendProcessor& plugin) { return plugin.getUserPresetHandler().getCurrentPresetFile().getFileNameWithoutExtension(); };
    const auto first = createFrontendProcessor();
    REQUIRE (getName (*first) == "Factory Fresh");

    // Loading it changes nothing.
    auto& presets = first->getUserPresetHandler();
    const auto file = presets.getCurrentPresetFile();
    // Holds the untouched sound, which is written to the file below and restored after each
    // change.
    const auto start = presets.createUserPresetTree();
    REQUIRE (presets.loadUserPresetFile (file));
    CHECK (presets.createUserPresetTree().isEquivalentTo (start));

    const auto text = file.loadFileAsString();
    // Puts the file back even when a REQUIRE ends the test early, as other instances would
    // otherwise find the changed preset.
    const juce::ScopeGuard restoreFile { [&] { file.replaceWithText (text); } };

    // The player saves the same sound there, and then others.
    REQUIRE (presets.getWriter().replaceFile (file, { start }, false));
    CHECK (getName (*createFrontendProcessor()) == "Factory Fresh");

    auto* equaliser = Processor::findProcessorWithId (first->getMainSynthChain(), "Equaliser");
    // One change goes through a parameter of the host, the other straight to an attribute of the
    // equaliser, so both kinds of value have to count in the comparison.
    const std::function<void (float)> changes[] { [&] (float value) { first->getParameters()[0]->setValue (value); },
                                                  [&] (float value) { equaliser->setAttribute (CurveEq::BandOffset + CurveEq::Gain, value, juce::sendNotification); } };

    for (const auto& change : changes)
    {
        change (1.0f);
        REQUIRE (presets.getWriter().replaceFile (file, presets.getWriter().keepSound(), false));
        // The file now differs from what a new instance sounds like, so the instance must not
        // claim its name.
        CHECK (getName (*createFrontendProcessor()) == "");
        // Back to the start, so that the second change is tested without the first.
        presets.loadUserPreset (start, false);
    }

    // Needed here already, not just at the end of the test, because the instance opened below must
    // begin with the preset's name.
    file.replaceWithText (text);

    // A project without a preset's name has none afterwards either.
    juce::MemoryBlock state;
    presets.setCurrentPresetFile ({});
    first->getStateInformation (state);
    const auto opened = createFrontendProcessor();
    // Shows that there is a name to lose, so the empty one at the end must come from the project's
    // state.
    REQUIRE (getName (*opened) == "Factory Fresh");
    opened->setStateInformation (state.getData(), static_cast<int> (state.getSize()));
    CHECK (getName (*opened) == "");
}

TEST_CASE ("the equaliser's curve comes back with presets and with projects")
{
    const auto source = createFrontendProcessor();
    const auto findEqualiser = [] (FrontendProcessor& plugin) { return Processor::findProcessorWithId (plugin.getMainSynthChain(), "Equaliser"); };
    const auto gainOfSecondBand = CurveEq::BandOffset + CurveEq::Gain;
    REQUIRE (findEqualiser (*source) != nullptr);
    // The equaliser is bypassed here, and its gain is still expected to travel with the preset and
    // the project.
    CHECK (findEqualiser (*source)->isBypassed());
    // 7.5 has an exact binary form, so the comparison at the end can use == instead of an
    // approximation.
    findEqualiser (*source)->setAttribute (gainOfSecondBand, 7.5f, juce::sendNotification);

    const auto fromPreset = createFrontendProcessor(), fromProject = createFrontendProcessor();
    // The same value takes two routes to two new instances: as a preset's tree, and as the block
    // of data that a host keeps in a project.
    fromPreset->getUserPresetHandler().loadUserPreset (source->getUserPresetHandler().createUserPresetTree(), false);
    juce::MemoryBlock state;
    source->getStateInformation (state);
    fromProject->setStateInformation (state.getData(), static_cast<int> (state.getSize()));

    for (auto* plugin : { fromPreset.get(), fromProject.get() })
        CHECK (waitUntil ([&] { return findEqualiser (*plugin)->getAttribute (gainOfSecondBand) == 7.5f; }));
}

TEST_CASE ("each tab opens its page")
{
    FrontendHandler::writeSampleFolderLink (juce::File (ORVA_SAMPLES));
    const auto plugin = createFrontendProcessor();
    const std::unique_ptr<juce::AudioProcessorEditor> editor (plugin->createEditor());
    OffscreenWindow window (*editor);
    const auto* script = Processor::Iterator<JavascriptMidiProcessor> (plugin->getMainSynthChain()).getNextProcessor();
    // In the order of the tabs from left to right, because the index below gives the place to
    // click.
    const juce::StringArray names { "Tines", "Effects", "Equaliser", "Settings" };

    // Lists every page that is showing, so a page that stays open behind the new one makes the
    // comparison fail.
    const auto getOpenPages = [&]
    {
        juce::StringArray open;

        for (const auto& name : names)
            if (const auto page = script->getScriptingContent()->getComponentWithName (name + "Page"); page != nullptr && page->isShowing())
                open.add (name);

        return open;
    };

    CHECK (getOpenPages() == juce::StringArray (names[0]));

    // Goes backwards because the first page is open already: a click on its tab would prove
    // nothing at the start, but does after the other three.
    for (int i = names.size(); --i >= 0;)
    {
        // The tabs are 92 apart, so the clicks land at 344, 252, 160 and 68.
        window.click (*editor, { 68.0f + 92.0f * static_cast<float> (i), 246.0f });
        CHECK (waitUntil ([&] { return getOpenPages() == juce::StringArray (names[i]); }));

        takePictures (window, names[i]);
    }
}

} // namespace orva::test
