#include <doctest/doctest.h>
#include "AllModulesData.h"
#include "core/pools/FrontendHandler.h"
#include "core/presets/UserPresetHandler.h"
#include "core/synth/ModulatorSynthChain.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "tests/support/DamagedTree.h"
#include "tests/support/Messages.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/TestHome.h"
#include "tests/support/player/RunLength.h"

// Presets and projects of others may hold anything that a tree can say. Whatever it is, the instrument opens it soon, plays on, runs no
// script of it, and is as it was when the next one is opened.

using namespace orva;
using namespace orva::test;

namespace
{
    const InstrumentResources allModules { allmodules::preset, allmodules::externalFiles, allmodules::userPresets, allmodules::images,
                                           allmodules::audioFiles, allmodules::sampleMaps, allmodules::midiFiles };

    struct Instrument
    {
        explicit Instrument (bool isProduct)
        {
            const juce::File samples (ORVA_SAMPLES);
            FrontendHandler::writeSampleFolderLink (isProduct ? samples : samples.getParentDirectory().getSiblingFile ("AllModules/samples"));
            plugin = isProduct ? createFrontendProcessor() : createFrontendProcessor (allModules);
            plugin->setRateAndBufferSizeDetails (48000.0, 256);      // as wrappers do: else each state waits for a host that has stopped
            plugin->prepareToPlay (48000.0, 256);
        }

        juce::ValueTree save()
        {
            juce::MemoryBlock state;
            plugin->getStateInformation (state);
            return juce::ValueTree::readFromData (state.getData(), state.getSize());
        }

        void open (const juce::ValueTree& state)
        {
            if (state.hasType ("Preset"))
                return plugin->getUserPresetHandler().loadUserPreset (state, false);

            juce::MemoryOutputStream data;
            state.writeToStream (data);
            plugin->setStateInformation (data.getData(), (int) data.getDataSize());
        }

        float play()
        {
            juce::AudioBuffer<float> audio (plugin->getTotalNumOutputChannels(), 256);
            juce::MidiBuffer midi;
            midi.addEvent (juce::MidiMessage::noteOn (1, 60, 0.8f), 3);
            auto loudest = 0.0f;

            for (int i = 0; i < 6; ++i, midi.clear())
            {
                if (i == 4)
                    midi.addEvent (juce::MidiMessage::noteOff (1, 60), 3);

                plugin->processBlock (audio, midi);

                for (int c = 0; c < audio.getNumChannels(); ++c)
                    for (int s = 0; s < 256; ++s)
                        if (const auto level = std::abs (audio.getSample (c, s)); ! (level <= loudest))     // also not-a-number
                            loudest = level;
            }

            return loudest;
        }

        void show()
        {
            const std::unique_ptr<juce::AudioProcessorEditor> editor (plugin->createEditor());
            OffscreenWindow window (*editor);
            pumpMessages (10);
            window.takePicture();
        }

        juce::ValueTree getModules()
        {
            const auto modules = plugin->getMainSynthChain()->exportAsValueTree();

            // The loudspeaker that was chosen last stays loaded while it is off.
            for (auto module : listNodes (modules))
                if (module["ID"] == "Speaker" && module["Bypassed"])
                    for (const auto* part : { "FileName", "min", "max" })
                        module.removeProperty (part, nullptr);

            return modules;
        }

        std::unique_ptr<FrontendProcessor> plugin;
    };

    /** Where two trees differ, or nothing. A number may have become one of another type. */
    juce::String findDifference (const juce::ValueTree& a, const juce::ValueTree& b)
    {
        const auto name = a.getType() + " " + a.getProperty ("ID", a["id"]).toString();

        if (a.getType() != b.getType() || a.getNumProperties() != b.getNumProperties() || a.getNumChildren() != b.getNumChildren())
            return name;

        for (int i = 0; i < a.getNumProperties(); ++i)
        {
            const auto id = a.getPropertyName (i);
            const auto &x = a[id], &y = b[id];
            const auto isSame = x.isString() || y.isString() ? x.toString() == y.toString() : x == y;

            if (! isSame)
                return name + ": " + id + " = " + y.toString() + " instead of " + x.toString();
        }

        for (int i = 0; i < a.getNumChildren(); ++i)
            if (const auto below = findDifference (a.getChild (i), b.getChild (i)); below.isNotEmpty())
                return name + "/" + below;

        return {};
    }

    /** Leaves a file when it runs. */
    void addForeignScripts (const juce::ValueTree& tree, const juce::File& trace)
    {
        for (auto node : listNodes (tree))
            if (node.hasProperty ("Script"))
                node.setProperty ("Script", "Engine.dumpAsJSON ({ \"a\": 1 }, \"" + trace.getFullPathName() + "\");\n" + node["Script"].toString(), nullptr);
    }

    /** Builds states of all that an instrument knows. */
    class StateMaker
    {
    public:
        StateMaker (Instrument& instrument, const juce::File& trace, juce::Random& r) : state (instrument.save()), words (instrument.getModules()), random (r)
        {
            addForeignScripts (words, trace);

            for (const auto& source : { state, words })
                for (const auto& node : listNodes (source))
                    known.push_back (node);
        }

        juce::ValueTree make()
        {
            auto result = state.createCopy();

            // Older versions have saved any module.
            for (int i = random.nextInt (4); --i >= 0;)
                result.getOrCreateChildWithName ("Modules", nullptr).appendChild (pickModule().createCopy(), nullptr);

            for (int i = 1 + random.nextInt (6); --i >= 0;)
                changeOnce (result);

            if (random.nextBool())
                damage (result, random);

            if (random.nextBool())
            {
                result.setProperty ("MidiChannelFilterData", random.nextBool() ? 0 : random.nextInt (1 << 17), nullptr);
                result.setProperty ("HostTempo", random.nextInt (1000), nullptr);
            }

            return random.nextBool() ? result : toPreset (result);
        }

    private:
        juce::ValueTree pickKnown()                             { return known[(size_t) random.nextInt ((int) known.size())]; }

        juce::ValueTree pickModule()
        {
            for (;;)
                if (auto node = pickKnown(); node.hasType ("Processor"))
                    return node;
        }

        void changeOnce (const juce::ValueTree& tree)
        {
            const auto nodes = listNodes (tree);
            const auto pick = [&] { return nodes[(size_t) random.nextInt ((int) nodes.size())]; };
            auto place = pick();
            const auto other = (random.nextBool() ? pick() : pickKnown()).createCopy();       // it may hold the place
            const auto size = (int) listNodes (other).size(), room = maxNumNodes - (int) nodes.size();

            if (size > room)
                return;

            switch (random.nextInt (4))
            {
                case 0:     // names
                    for (const auto* name : { "ID", "Type", "id", "Processor" })
                        if (place.hasProperty (name) && other.hasProperty (name))
                            place.setProperty (name, other[name], nullptr);
                    break;

                case 1:     // repeats
                    for (int i = random.nextInt (random.nextInt (room / size) + 1); --i >= 0;)
                        place.appendChild (other.createCopy(), nullptr);
                    break;

                case 2:     // nests
                    for (int i = random.nextInt (100); --i >= 0;)
                    {
                        juce::ValueTree inner (other.getType());
                        inner.copyPropertiesFrom (other, nullptr);
                        place.appendChild (inner, nullptr);
                        place = inner;
                    }
                    break;

                default:
                    place.copyPropertiesAndChildrenFrom (other, nullptr);
                    break;
            }
        }

        static juce::ValueTree toPreset (const juce::ValueTree& project)
        {
            juce::ValueTree preset ("Preset");

            for (const auto& part : project)
            {
                if (part.hasType ("InterfaceData"))
                {
                    for (const auto& values : part)
                        preset.appendChild (values.createCopy(), nullptr);
                }
                else
                {
                    preset.appendChild (part.createCopy(), nullptr);
                }
            }

            return preset;
        }

        const juce::ValueTree state, words;
        std::vector<juce::ValueTree> known;
        juce::Random& random;
    };
}

TEST_CASE ("whatever a state names, repeats and nests, the instrument plays on, runs no script of it, and the next one finds nothing left")
{
    const auto trace = testHome().getChildFile ("foreign.json");
    constexpr auto longest = 10000.0;

    for (const auto isProduct : { false, true })
    {
        CAPTURE (isProduct);
        juce::Random random (randomTestSeed());
        Instrument instrument (isProduct);
        const auto start = instrument.save();
        const auto tempo = instrument.plugin->getHostTempo();
        instrument.open (start);
        const auto settled = instrument.getModules();
        StateMaker maker (instrument, trace, random);
        const auto end = juce::Time::getMillisecondCounterHiRes() + 500.0 * randomTestSeconds();
        int numStates = 0;

        for (auto isGood = true; isGood && juce::Time::getMillisecondCounterHiRes() < end; ++numStates)
        {
            const auto state = maker.make();
            CAPTURE (numStates);
            const auto begin = juce::Time::getMillisecondCounterHiRes();
            instrument.open (state);
            CHECK (instrument.play() < 1.01f * OutputCeiling::loudest);
            CHECK (instrument.plugin->getTailLengthSeconds() < 600.0);       // hosts export until then
            CHECK_FALSE (trace.existsAsFile());
            instrument.show();

            // Nobody could change these back in the piano.
            CHECK ((! isProduct || instrument.plugin->getMainSynthChain()->getChannelFilter().areAllChannelsEnabled()));
            CHECK ((! isProduct || instrument.plugin->getHostTempo() == tempo));

            instrument.open (start);
            const auto milliseconds = juce::Time::getMillisecondCounterHiRes() - begin;
            CHECK (milliseconds < longest);
            const auto difference = findDifference (settled, instrument.getModules());
            CHECK (difference == "");
            isGood = difference.isEmpty() && milliseconds < longest && ! trace.existsAsFile();
        }

        MESSAGE (numStates, " states");
    }
}
