#include <doctest/doctest.h>
#include "core/factory/FactoryType.h"
#include "core/factory/ModuleRegistry.h"
#include "core/tree/ChainHandler.h"
#include "core/tree/ProcessorIterator.h"
#include "tests/modules/synths/TestSynths.h"
#include "tests/support/AddModule.h"
#include "tests/support/DamagedTree.h"
#include "tests/support/player/RunLength.h"

using namespace orva;
using namespace orva::test;

namespace
{
    struct Place
    {
        juce::Identifier type;
        int chain;
    };

    /** A synthesiser with one module more. */
    struct AttackedInstrument
    {
        AttackedInstrument()
        {
            auto synth = std::make_unique<SineSynth> (&instance, "Sine", 8);
            sine = synth.get();
            root.getHandler()->add (std::move (synth), nullptr);
        }

        std::vector<Chain*> getChains()
        {
            std::vector<Chain*> chains { &root };

            for (Processor::Iterator<Chain> all (sine); auto* chain = all.getNextProcessor();)
                chains.push_back (chain);

            return chains;
        }

        std::vector<Place> listPlaces()
        {
            std::vector<Place> places;
            const auto chains = getChains();

            for (int i = 0; i < (int) chains.size(); ++i)
                for (const auto& type : chains[(size_t) i]->getFactoryType()->getAllowedTypes())
                    if (ModuleRegistry::contains (type.typeId))
                        places.push_back ({ type.typeId, i });

            return places;
        }

        void add (const Place& place)
        {
            auto& chain = *getChains()[(size_t) place.chain];
            addModule (chain, place.type, "Attacked");
        }

        float play()
        {
            juce::AudioBuffer<float> audio (2, 256);
            juce::MidiBuffer midi;
            midi.addEvent (juce::MidiMessage::noteOn (1, 60, 0.8f), 3);
            midi.addEvent (juce::MidiMessage::controllerEvent (1, 1, 100), 50);
            float loudest = 0.0f;

            for (int i = 0; i < 8; ++i, midi.clear())
            {
                if (i == 5)
                    midi.addEvent (juce::MidiMessage::noteOff (1, 60), 3);

                instance.renderBlock (audio, midi);
                loudest = juce::jmax (loudest, audio.getMagnitude (0, 256));
            }

            return loudest;
        }

        InstanceWithModules instance;
        ModulatorSynthChain& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 8));
        SineSynth* sine = nullptr;
    };
}

TEST_CASE ("no value in a preset or project harms, whatever module gets it")
{
    juce::Random random (randomTestSeed());
    MESSAGE ("Seed: ", randomTestSeed());
    const auto places = AttackedInstrument().listPlaces();
    const auto end = juce::Time::getMillisecondCounterHiRes() + 1000.0 * (isLongRun() ? 180.0 : 6.0);

    for (size_t i = 0; i < places.size() || juce::Time::getMillisecondCounterHiRes() < end; ++i)
    {
        const auto& place = places[i < places.size() ? i : (size_t) random.nextInt ((int) places.size())];
        CAPTURE (place.type.toString().toStdString());
        AttackedInstrument instrument;
        instrument.add (place);
        auto tree = instrument.root.exportAsValueTree();

        damage (tree, random);

        CAPTURE (tree.toXmlString().toStdString());
        const auto start = juce::Time::getMillisecondCounterHiRes();
        instrument.root.restoreFromValueTree (tree);
        instrument.instance.prepareForPlayback (48000.0, 256);
        const auto loudest = instrument.play();
        CHECK (std::isfinite (loudest));
        CHECK (juce::Time::getMillisecondCounterHiRes() - start < 5000.0);
    }
}

TEST_CASE ("modules play in instruments with any number of channels")
{
    int numHeard = 0;

    for (const auto& place : AttackedInstrument().listPlaces())
        for (const auto numChannels : { 1, 2, 3, 16 })
        {
            CAPTURE (place.type.toString().toStdString());
            CAPTURE (numChannels);
            AttackedInstrument instrument;
            instrument.add (place);
            auto tree = instrument.root.exportAsValueTree();

            for (auto node : listNodes (tree))
                if (node.hasType ("RoutingMatrix"))
                    node.setProperty ("NumSourceChannels", numChannels, nullptr);

            instrument.root.restoreFromValueTree (tree);
            instrument.instance.prepareForPlayback (48000.0, 256);
            const auto loudest = instrument.play();
            CHECK (std::isfinite (loudest));
            numHeard += loudest > 0.0f;
        }

    CHECK (numHeard > 100);
}
