#include "Small2Data.h"
#include "SmallData.h"
#include "core/data/LookupTableProcessor.h"
#include "core/macros/MacroManager.h"
#include "core/pools/FrontendHandler.h"
#include "core/presets/UserPresetHandler.h"
#include "core/synth/ModulatorSynthChain.h"
#include "core/tree/ProcessorIterator.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "scripting/content/Content.h"
#include "scripting/processors/JavascriptMidiProcessor.h"
#include "tests/support/Audio.h"
#include "tests/support/player/RunLength.h"

#include <doctest/doctest.h>

using namespace orva;
using namespace orva::test;

namespace
{
    const InstrumentResources versions[]
    {
        { small::preset, small::externalFiles, small::userPresets, small::images, small::audioFiles, small::sampleMaps, small::midiFiles },
        { small2::preset, small2::externalFiles, small2::userPresets, small2::images, small2::audioFiles, small2::sampleMaps, small2::midiFiles }
    };

    /** Faults that were found and aren't mended yet, as "control or module: what". Remove the line when you mend one. */
    const juce::StringArray openFaults;        // such as "Menu: value"

    /** An instance of a version of the small test instrument. */
    struct Instance
    {
        explicit Instance (int version) : plugin (createFrontendProcessor (versions[version]))
        {
            plugin->prepareToPlay (44100.0, 512);
        }

        auto controls() const                                   { return script->getScriptingContent()->getComponents(); }
        int indexOf (const juce::String& name) const            { return controls().indexOf (name); }
        float get (const juce::String& name) const              { return script->getAttribute (indexOf (name)); }
        Processor* find (const juce::String& id) const          { return Processor::findProcessorWithId (plugin->getMainSynthChain(), id); }

        static std::pair<double, double> getRange (const ScriptingApi::ScriptComponent& control)
        {
            using namespace ScriptingApi;
            return { control.getPropertyByIndex (PropertyIndex::min), control.getPropertyByIndex (PropertyIndex::max) };
        }

        /** All that a player can change: controls, and modules that the script has named. */
        void changeAtRandom (juce::Random& random)
        {
            for (int i = 0; i < controls().size(); ++i)
                if (const auto [start, end] = getRange (*controls()[i]); controls()[i]->isAutomatable())
                {
                    const auto value = start + (end - start) * random.nextDouble();
                    script->setAttribute (i, static_cast<float> (controls()[i]->getObjectName().toString() == "ScriptSlider" ? value : std::round (value)), juce::sendNotification);
                }

            for (const auto& id : script->getModulesInUserPreset())
                if (auto* module = find (id); module != nullptr && random.nextInt (3) == 0)
                    module->setBypassed (random.nextBool(), juce::sendNotification);
        }

        /** Turns what both versions have, as far as both can, and draws a curve. */
        void changeSharedAtRandom (juce::Random& random, const Instance& other)
        {
            for (int i = 0; i < controls().size(); ++i)
                if (auto* control = controls()[i]; control->isAutomatable() && other.indexOf (control->getName().toString()) >= 0)
                {
                    const auto [start, end] = getRange (*control);
                    const auto [otherStart, otherEnd] = getRange (*other.controls().find (control->getName().toString()));
                    const auto first = juce::jmax (start, otherStart), last = juce::jmin (end, otherEnd);
                    const auto value = first + (last - first) * random.nextDouble();
                    script->setAttribute (i, static_cast<float> (control->getObjectName().toString() == "ScriptSlider" ? value : std::round (value)), juce::sendNotification);
                }

            auto& curve = *dynamic_cast<LookupTableProcessor&> (*find ("Touch")).getTable (0);
            curve.setGraphPoints ({ Table::GraphPoint { 0.0f, random.nextFloat() }, Table::GraphPoint { 1.0f, random.nextFloat() } });
            curve.fillLookUpTable();
            find ("Echo")->setAttribute (0, 50.0f + 100.0f * random.nextFloat(), juce::sendNotification);
            find ("Room")->setBypassed (random.nextBool(), juce::sendNotification);
        }

        /** A note, from a restart of the audio on. */
        juce::AudioBuffer<float> play()
        {
            constexpr int blockSize = 512, numBlocks = 60;
            juce::AudioBuffer<float> block (plugin->getTotalNumOutputChannels(), blockSize), result (2, numBlocks * blockSize);
            juce::MidiBuffer midi;
            midi.addEvent (juce::MidiMessage::noteOn (1, 60, 0.7f), 0);
            plugin->setNonRealtime (true);
            plugin->prepareToPlay (44100.0, blockSize);

            for (int i = 0; i < numBlocks; ++i, midi.clear())
            {
                plugin->processBlock (block, midi);

                for (int channel = 0; channel < 2; ++channel)
                    result.copyFrom (channel, i * blockSize, block, channel, 0, blockSize);
            }

            return result;
        }

        void learn (const juce::String& control, int controllerNumber)
        {
            const auto [start, end] = getRange (*controls()[indexOf (control)]);
            automation().setPendingLearn (script, indexOf (control), { start, end }, -1);
            automation().assignPendingLearn (controllerNumber);
        }

        void connectToMacro (const juce::String& control, int macro)
        {
            const auto [start, end] = getRange (*controls()[indexOf (control)]);
            plugin->getMainSynthChain()->getMacroControlData (macro)->addParameter (script, indexOf (control), control, { start, end });
        }

        void sendController (int number, int value)
        {
            juce::AudioBuffer<float> audio (plugin->getTotalNumOutputChannels(), 512);
            juce::MidiBuffer midi;
            midi.addEvent (juce::MidiMessage::controllerEvent (1, number, value), 0);
            plugin->processBlock (audio, midi);
        }

        /** As a host saves and opens a project, or a player a preset. */
        void openIn (Instance& other, bool asProject) const
        {
            if (! asProject)
                return other.plugin->getUserPresetHandler().loadUserPreset (plugin->getUserPresetHandler().createUserPresetTree(), false);

            juce::MemoryBlock project;
            plugin->getStateInformation (project);
            other.plugin->setStateInformation (project.getData(), (int) project.getSize());
        }

        std::map<juce::String, float> getValues() const
        {
            std::map<juce::String, float> values;

            for (auto* control : controls())
                values[control->getName().toString()] = get (control->getName().toString());

            return values;
        }

        MidiControllerAutomationHandler& automation() const     { return plugin->getMacroManager().getMidiControlAutomationHandler(); }

        std::unique_ptr<FrontendProcessor> plugin;
        JavascriptMidiProcessor* const script = dynamic_cast<JavascriptMidiProcessor*> (find ("Interface"));
    };

    void expect (bool isRight, const juce::String& fault)
    {
        CAPTURE (fault);
        CHECK ((isRight || openFaults.contains (fault)));
    }

    /** Values that both versions have are the same afterwards; the others are as at the start. */
    void compare (const Instance& saved, const Instance& loaded, const Instance& fresh)
    {
        for (auto* control : loaded.controls())
        {
            const auto name = control->getName().toString();
            const auto [start, end] = Instance::getRange (*control);
            const auto isKnown = saved.indexOf (name) >= 0 && saved.controls().find (name)->isAutomatable();
            const auto expected = isKnown && saved.get (name) >= start && saved.get (name) <= end ? saved.get (name) : fresh.get (name);

            // A knob may have been turned beyond the new end.
            const auto isAtEnd = isKnown && (loaded.get (name) == (float) start || loaded.get (name) == (float) end);
            expect (std::abs (loaded.get (name) - expected) < 0.001f || isAtEnd, name + ": value");
        }

        for (const auto& id : loaded.script->getModulesInUserPreset())
        {
            const auto *before = saved.find (id), *after = loaded.find (id);

            // A slot may have held an effect that this version doesn't offer.
            if (before != nullptr && id != "Slot")
            {
                expect (after != nullptr, id + ": exists");
                expect (after == nullptr || after->isBypassed() == before->isBypassed(), id + ": bypassed");
            }
        }
    }
}

/** Calls function (random, from, to, isProject): each version saves projects and presets for the other one. */
template <typename Function>
static void forEachExchange (const Function& function)
{
    juce::Random random (randomTestSeed());
    CAPTURE (randomTestSeed());

    for (int round = 0; round < (isLongRun() ? 200 : 4); ++round)
        for (const auto isProject : { true, false })
        {
            CAPTURE (round);
            CAPTURE (isProject);
            function (random, round % 2, 1 - round % 2, isProject);
        }
}

TEST_CASE ("The next version of an instrument opens projects and presets of the last one, and the other way round")
{
    forEachExchange ([] (juce::Random& random, int from, int to, bool isProject)
    {
        Instance saved (from), loaded (to), fresh (to);
        loaded.changeAtRandom (random);
        saved.changeAtRandom (random);
        saved.learn ("Cutoff", 20);
        saved.learn (from == 0 ? "Vibrato" : "Width", 21);      // the other version has no such control
        saved.connectToMacro ("Volume", 0);
        saved.connectToMacro (from == 0 ? "Room" : "Space", 1);

        saved.openIn (loaded, isProject);
        compare (saved, loaded, fresh);

        // Neither now nor after the next save does anything else move.
        for (const auto isSavedAgain : { false, true })
        {
            CAPTURE (isSavedAgain);
            const auto before = loaded.getValues();

            for (auto value : { 0, 90 })
                loaded.sendController (21, value);

            for (auto value : { 100.0f, 20.0f })
                loaded.plugin->getMainSynthChain()->setMacroControl (1, value, juce::sendNotification);

            for (const auto& [name, value] : loaded.getValues())
                expect (value == before.at (name), name + ": moves with what is gone");

            const auto cutoff = loaded.get ("Cutoff");
            loaded.sendController (20, cutoff > 5000.0f ? 10 : 120);
            expect (loaded.get ("Cutoff") != cutoff, "Cutoff: follows its controller");

            juce::MemoryBlock again;
            loaded.plugin->getStateInformation (again);
            loaded.plugin->setStateInformation (again.getData(), (int) again.getSize());
        }
    });
}

TEST_CASE ("What two versions of an instrument share sounds the same in both")
{
    forEachExchange ([] (juce::Random& random, int from, int to, bool isProject)
    {
        Instance saved (from), loaded (to);
        loaded.changeAtRandom (random);
        saved.changeSharedAtRandom (random, loaded);
        saved.openIn (loaded, isProject);

        const auto expected = saved.play();
        CHECK (expected.getMagnitude (0, expected.getNumSamples()) > 0.0001f);
        checkSameAudio (loaded.play(), expected, -90.0);
    });
}

TEST_CASE ("A script that keeps a file among the presets doesn't keep the factory presets away")
{
    const Instance first (0);
    const auto folder = FrontendHandler::getUserPresetDirectory();
    CHECK (folder.getChildFile ("Start.json").existsAsFile());
    CHECK (folder.getChildFile ("Small/First/Start.preset").existsAsFile());
}
