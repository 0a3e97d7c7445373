/*
 * Drives one instrument from three threads at once: one renders blocks of MIDI and automation, one
 * saves and restores states, and the test's own thread performs random actions and pumps messages.
 * They share the plugin, a flag that ends the two loops, and a count of blocks that tells whether
 * audio still advances. A lock keeps a restart of the audio out of a running block; the other
 * actions don't take it and may meet a block halfway. Each thread has a random generator of its
 * own, made from the same seed.
 */
#include <doctest/doctest.h>

#include <thread>
#include "AllModulesData.h"
#include "core/data/AudioSampleProcessor.h"
#include "core/presets/UserPresetHandler.h"
#include "core/tree/ChainHandler.h"
#include "core/tree/ProcessorIterator.h"
#include "sampler/maps/SampleMap.h"
#include "tests/plugin/TestInstrument.h"
#include "tests/sampler/SamplerInstance.h"
#include "tests/support/Messages.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/player/RunLength.h"

// The host plays, automates and saves on threads of its own, while somebody uses the window, modules come and go, scripts are compiled and samples
// load. Above all for the thread sanitizer.

namespace orva::test
{

namespace
{
    class BusyInstrument
    {
    public:
        explicit BusyInstrument (juce::int64 seed) : random (seed)
        {
            // The names, 0.wav to 2.wav, are those that act() and createMap() ask for.
            for (int i = 0; i < 3; ++i)
                samples.addWave (juce::String (i) + ".wav", juce::AudioBuffer<float> (1, 60000));

            // Comes before the threads, as the first block may be rendered at once.
            plugin->prepareToPlay (48000.0, 512);
            audio = std::thread ([this, seed] { play (juce::Random (seed)); });
            host = std::thread ([this, seed] { askForStates (juce::Random (seed)); });
        }

        ~BusyInstrument()
        {
            isStopping = true;

            for (auto* thread : { &audio, &host })
            {
                std::atomic<bool> hasEnded { false };
                // Joined on a helper, so that this thread is in waitUntil() and not stuck in
                // join() while the other one finishes its round. One that hangs is reported after
                // a minute.
                std::thread waiting ([&] { thread->join(); hasEnded = true; });
                CHECK (waitUntil ([&] { return hasEnded.load(); }, 60000));
                waiting.join();
            }

            // Both threads have ended by now, so the editor goes while nothing else uses the
            // plugin.
            closeEditor();
        }

        /** Message thread */
        void act()
        {
            auto& presets = plugin->getUserPresetHandler();

            // Some actions have more than one number and come more often: modules are added or
            // removed in four of 16 cases, and 14 and 15 fall through to the window.
            switch (random.nextInt (16))
            {
                case 0:     openEditor(); break;
                // Closes in one of four cases and otherwise sees to it that an editor is open, so
                // the window exists for most of the time.
                case 1:     random.nextInt (4) == 0 ? closeEditor() : openEditorIfClosed(); break;
                case 2:     presets.loadUserPreset (presets.createUserPresetTree(), false); break;
                case 3:     if (auto* script = pick<JavascriptProcessor>()) script->compileScript(); break;
                case 4: case 5:     addModule(); break;
                case 6: case 7:     removeModule(); break;
                case 8:     if (auto* module = pick<Processor>()) module->setBypassed (random.nextBool(), juce::sendNotification); break;
                case 9:     if (auto* sampler = pick<ModulatorSampler>()) sampler->loadEmbeddedValueTree (createMap()); break;
                case 10:    if (auto* slot = pick<AudioSampleProcessor>()) slot->setLoadedFile (samples[juce::String (random.nextInt (3)) + ".wav"].getFullPathName()); break;
                case 11:    restartAudio(); break;
                case 12: case 13:
                    // The count is checked first because nextInt() needs a limit above zero.
                    if (auto* module = pick<Processor>(); module != nullptr && getNumAttributes (*module) > 0)
                        module->setAttribute (random.nextInt (getNumAttributes (*module)), random.nextFloat(), juce::sendNotification);
                    break;
                default:    useWindow(); break;
            }
        }

        const std::unique_ptr<FrontendProcessor> plugin = createFrontendProcessor (resources);
        std::atomic<int> numBlocks { 0 };

    private:
        template <typename Module>
        Module* pick()
        {
            // Collected anew for each call, since modules come and go. The pointer is meant for
            // immediate use and must not be kept, and it is null when there is no module of that
            // kind.
            std::vector<Module*> modules;
            Processor::Iterator<Module> all (plugin->getMainSynthChain());

            while (auto* module = all.getNextProcessor())
                modules.push_back (module);

            return modules.empty() ? nullptr : modules[static_cast<size_t> (random.nextInt (static_cast<int> (modules.size())))];
        }

        void openEditor()
        {
            closeEditor();
            editor.reset (plugin->createEditor());
            window = std::make_unique<OffscreenWindow> (*editor);
            window->takePicture();
        }

        void openEditorIfClosed()       { if (window == nullptr) openEditor(); }

        void closeEditor()
        {
            // The window was built on the editor and has to go before it.
            window = nullptr;
            editor = nullptr;
        }

        void useWindow()
        {
            if (window == nullptr)
                return;

            window->turnWheel (*editor, { random.nextFloat() * 900.0f, random.nextFloat() * 900.0f }, random.nextBool() ? 0.2f : -0.2f);
            window->takePicture();
        }

        void addModule()
        {
            auto* chain = pick<Chain>();
            const auto types = chain->getFactoryType()->getAllowedTypes();

            // Keeps the tree from growing without end: a chain with four modules may still get a
            // fifth, but no sixth.
            if (types.isEmpty() || chain->getHandler()->getNumProcessors() > 4)
                return;

            // The prefix is how removeModule() knows what it may take away. The number only goes
            // up, so a name isn't given twice.
            if (auto module = chain->getFactoryType()->createProcessorByType (types[random.nextInt (types.size())].typeId, "Added" + juce::String (++numAdded)))
                chain->getHandler()->addForUser (std::move (module), nullptr);
        }

        void removeModule()
        {
            // Modules of the instrument itself stay, so there is something to play to the end. One
            // that already waits for its removal isn't asked for again.
            if (auto* module = pick<Processor>(); module != nullptr && module->getId().startsWith ("Added") && ! module->isPendingDelete())
                plugin->getGlobalAsyncModuleHandler().removeAsync (module, [] (Processor* p)
                {
                    auto* chain = dynamic_cast<Chain*> (p->getParentProcessor());
                    // release() gives up the ownership that remove() returned, so the module isn't
                    // deleted here in the callback. Without a chain, or when nothing was removed,
                    // the call counts as cancelled.
                    return chain != nullptr && chain->getHandler()->remove (p).release() != nullptr ? SafeFunctionCall::Status::OK : SafeFunctionCall::Status::cancelled;
                });
        }

        juce::ValueTree createMap()
        {
            juce::ValueTree map ("samplemap", { { "ID", "Map" }, { "SaveMode", 0 }, { "RRGroupAmount", 1 }, { "MicPositions", ";" } });

            // Makes none to three samples: a draw of 3 gives 2.wav, 1.wav and 0.wav, and a draw of
            // 0 an empty map.
            for (int i = random.nextInt (4); --i >= 0;)
                map.appendChild (SamplerInstance::makeSample (juce::String (i) + ".wav"), nullptr);

            return map;
        }

        void restartAudio()
        {
            // No block may fall between the release and the new preparation. The sizes go from 64
            // to 64 << 3 = 512, so the blocks of 64 that play() renders fit each of them.
            const std::lock_guard lock (renderLock);
            plugin->releaseResources();
            plugin->prepareToPlay (random.nextBool() ? 44100.0 : 96000.0, 64 << random.nextInt (4));
        }

        void play (juce::Random dice)
        {
            const auto& parameters = plugin->getParameters();
            juce::AudioBuffer<float> output (plugin->getTotalNumOutputChannels(), 64);
            juce::MidiBuffer midi;

            // Counting and sleeping happen in the loop's step, after the lock is released, which
            // gives restartAudio() its chance.
            for (; ! isStopping; ++numBlocks, juce::Thread::sleep (1))
            {
                const std::lock_guard lock (renderLock);
                midi.clear();
                const auto key = 40 + dice.nextInt (40);

                // 10 and 11 add nothing, and 9 stops the notes in one of 20 cases, so about once
                // in 240 blocks.
                switch (dice.nextInt (12))
                {
                    case 0: case 1: case 2:     midi.addEvent (juce::MidiMessage::noteOn (1, key, 0.7f), dice.nextInt (64)); break;
                    case 3: case 4: case 5:     midi.addEvent (juce::MidiMessage::noteOff (1, key), 0); break;
                    case 6:                     midi.addEvent (juce::MidiMessage::controllerEvent (1, dice.nextInt (128), dice.nextInt (128)), 0); break;
                    case 7:                     midi.addEvent (juce::MidiMessage::pitchWheel (1, dice.nextInt (16384)), 0); break;
                    case 8:                     parameters[dice.nextInt (parameters.size())]->setValue (dice.nextFloat()); break;
                    case 9:                     if (dice.nextInt (20) == 0) midi.addEvent (juce::MidiMessage::allNotesOff (1), 0); break;
                }

                plugin->processBlock (output, midi);
            }
        }

        /** On a thread of its own, as some hosts do */
        void askForStates (juce::Random dice)
        {
            juce::MemoryBlock project;

            for (; ! isStopping; juce::Thread::sleep (dice.nextInt (200)))
            {
                plugin->getTailLengthSeconds();

                for (auto* parameter : plugin->getParameters())
                    parameter->getText (dice.nextFloat(), 20);

                // The first round has to save, as there is nothing to open yet. Later about one in
                // four opens what was saved last, which may be older than the modules now in the
                // tree.
                if (project.isEmpty() || dice.nextInt (4) != 0)
                    plugin->getStateInformation (project);
                else
                    plugin->setStateInformation (project.getData(), static_cast<int> (project.getSize()));
            }
        }

        // Static, so it is there before the plugin, which is declared further up and created from
        // it.
        inline static const InstrumentResources resources { allmodules::preset, allmodules::externalFiles, allmodules::userPresets, allmodules::images,
                                                            allmodules::audioFiles, allmodules::sampleMaps, allmodules::midiFiles };

        juce::Random random;            // message thread
        const SampleFolder samples;
        std::unique_ptr<juce::AudioProcessorEditor> editor;
        std::unique_ptr<OffscreenWindow> window;
        int numAdded = 0;
        std::mutex renderLock;
        std::atomic<bool> isStopping { false };
        // Started in the constructor's body, when the lock and the flag they use exist.
        std::thread audio, host;
    };
}

TEST_CASE ("an instrument plays on while its window is used, modules come and go, scripts are compiled, samples load and the host saves")
{
    const auto seed = randomTestSeed();
    // Printed even when the test passes, so that a report from a sanitizer can be matched with its
    // seed.
    MESSAGE ("ORVA_SEED=", seed);

    BusyInstrument instrument (seed);
    int numActions = 0;

    for (const auto end = juce::Time::getMillisecondCounterHiRes() + 1000.0 * randomTestSeconds(); juce::Time::getMillisecondCounterHiRes() < end; ++numActions)
    {
        instrument.act();
        pumpMessages (2);
    }

    // Blocks counted so far prove little if the audio thread is stuck by now. From 5000, for
    // example, the count has to reach 5011 within 20 seconds.
    const auto numBlocks = instrument.numBlocks.load();
    MESSAGE (numActions, " actions, ", numBlocks, " blocks");
    CHECK (waitUntil ([&] { return instrument.numBlocks > numBlocks + 10; }, 20000));
}

} // namespace orva::test
