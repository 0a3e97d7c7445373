#include <doctest/doctest.h>
#include <thread>
#include "core/macros/MacroManager.h"
#include "core/pools/FrontendHandler.h"
#include "core/presets/PresetBrowserFileHelpers.h"
#include "core/presets/UserPresetHandler.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "scripting/content/Content.h"
#include "scripting/processors/JavascriptMidiProcessor.h"
#include "tests/support/Messages.h"
#include "tests/support/player/RunLength.h"

// A musician turns knobs, learns controllers and chooses presets, while his host plays, renders, automates, saves and opens projects. Whatever is saved,
// at any moment, is what they have done last.

using namespace orva;
using namespace orva::test;

namespace
{
    /** What a project or a preset keeps. */
    struct Sound
    {
        std::vector<float> positions;           // of the host's parameters
        std::map<int, int> controllers;         // that knobs have learned, by the knob
        juce::File preset;

        /** As texts, with the bits that differ. */
        juce::String compare (const Sound& other, bool asPreset) const
        {
            juce::String differences;

            for (size_t i = 0; i < positions.size(); ++i)
                if (std::abs (positions[i] - other.positions[i]) > 0.002f)
                    differences << "parameter " << (int) i << ": " << positions[i] << ", not " << other.positions[i] << "; ";

            if (! asPreset && controllers != other.controllers)
                differences << "controllers; ";

            if (! asPreset && preset != other.preset)
                differences << preset.getFileName() << ", not " << other.preset.getFileName();

            return differences;
        }
    };

    class Track
    {
    public:
        Track()
        {
            plugin->prepareToPlay (44100.0, 256);
            knobs = JavascriptMidiProcessor::findFrontModules (*plugin).front();
        }

        ~Track()        { stop(); }

        void play (bool isOffline)
        {
            stop();
            plugin->setNonRealtime (isOffline);
            isPlaying = true;

            thread = std::thread ([this]
            {
                juce::AudioBuffer<float> audio (plugin->getTotalNumOutputChannels(), 256);

                for (int block = 0; isPlaying; ++block, std::this_thread::sleep_for (std::chrono::milliseconds (1)))
                {
                    juce::MidiBuffer midi;

                    if (block % 50 == 0)
                        midi.addEvent (juce::MidiMessage::noteOn (1, 40 + block / 50 % 40, 0.7f), 0);

                    plugin->processBlock (audio, midi);
                }
            });
        }

        void stop()
        {
            isPlaying = false;

            if (thread.joinable())
                waitFor (thread);
        }

        /** Hosts handle messages while another thread of theirs works. */
        static void waitFor (std::thread& work)
        {
            std::atomic<bool> isDone { false };
            std::thread joining ([&] { work.join(); isDone = true; });
            CHECK (waitUntil ([&] { return isDone.load(); }));
            joining.join();
        }

        static void run (bool onOwnThread, const std::function<void()>& work)
        {
            if (! onOwnThread)
                return work();

            std::thread other (work);
            waitFor (other);
        }

        juce::MemoryBlock save (bool onOwnThread)
        {
            juce::MemoryBlock project;
            run (onOwnThread, [&] { plugin->getStateInformation (project); });
            return project;
        }

        void open (const juce::MemoryBlock& project, bool onOwnThread)
        {
            run (onOwnThread, [&] { plugin->setStateInformation (project.getData(), static_cast<int> (project.getSize())); });
        }

        auto& getPresets()      { return plugin->getUserPresetHandler(); }
        auto& getLearned()      { return plugin->getMacroManager().getMidiControlAutomationHandler(); }

        int findKnob (int parameter)
        {
            const auto& id = dynamic_cast<juce::HostedAudioProcessorParameter&> (*plugin->getParameters()[parameter]).getParameterID();
            return knobs->getScriptingContent()->getComponents().indexOf (id);
        }

        void turn (int parameter, float position)
        {
            namespace Property = ScriptingApi::PropertyIndex;
            const auto index = findKnob (parameter);
            const auto& knob = *knobs->getScriptingContent()->getComponent (index);
            const float low = knob.getPropertyByIndex (Property::min), high = knob.getPropertyByIndex (Property::max);
            knobs->setAttribute (index, low + position * (high - low), juce::sendNotification);
        }

        bool isOpening()        { return ! getPresets().getInstrumentState().findSource().isPresent(); }

        Sound getSound()
        {
            Sound sound;

            for (const auto* parameter : plugin->getParameters())
                sound.positions.push_back (parameter->getValue());

            for (int i = 0; i < 5; ++i)
                if (const auto controller = getLearned().getAssignedController (knobs, findKnob (i)); controller >= 0)
                    sound.controllers[i] = controller;

            sound.preset = getPresets().getCurrentPresetFile();
            return sound;
        }

        const std::unique_ptr<FrontendProcessor> plugin = createFrontendProcessor();
        JavascriptMidiProcessor* knobs = nullptr;

    private:
        std::atomic<bool> isPlaying { false };
        std::thread thread;
    };
}

TEST_CASE ("whatever a musician and his host do in any order, each project and preset that is saved holds what they have done last")
{
    FrontendHandler::writeSampleFolderLink (juce::File (ORVA_SAMPLES));
    const auto seed = randomTestSeed();
    CAPTURE (seed);
    juce::Random random (seed);

    Track judge;        // opens what is saved, and never plays
    std::vector<std::unique_ptr<Track>> tracks;
    std::vector<Sound> wanted;
    std::vector<std::pair<juce::MemoryBlock, Sound>> projects;
    std::vector<std::pair<juce::File, Sound>> presets;
    juce::StringArray history;

    for (const auto& file : PresetBrowserFileHelpers::findPresets (judge.plugin.get(), judge.getPresets().getPaths().getUserPresetFolder(), true))
    {
        if (presets.size() == 6)
            break;

        REQUIRE (judge.getPresets().loadUserPresetFile (file));
        presets.emplace_back (file, judge.getSound());
    }

    for (int i = 0; i < 3; ++i)
    {
        tracks.push_back (std::make_unique<Track>());
        wanted.push_back (tracks.back()->getSound());
    }

    projects.emplace_back (tracks[0]->save (false), wanted[0]);
    const auto end = juce::Time::getMillisecondCounterHiRes() + randomTestSeconds() * 1000.0;

    while (juce::Time::getMillisecondCounterHiRes() < end)
    {
        const auto number = static_cast<size_t> (random.nextInt (3));
        auto& track = *tracks[number];
        auto& sound = wanted[number];
        const auto onOwnThread = random.nextBool();
        const auto note = [&] (const juce::String& what) { history.add (juce::String (number) + " " + what); };

        // A preset that isn't there yet would take back what is turned now.
        const auto finishOpening = [&] { REQUIRE (waitUntil ([&] { return ! track.isOpening(); })); };

        switch (random.nextInt (12))
        {
            case 0:     note ("plays"); track.play (false); break;
            case 1:     note ("renders"); track.play (true); break;
            case 2:     note ("stops"); track.stop(); break;

            case 3: case 4:
            {
                finishOpening();
                const auto index = random.nextInt (track.plugin->getParameters().size() - 1);       // not the bypass
                auto* parameter = track.plugin->getParameters()[index];
                const auto position = random.nextFloat();
                note ((onOwnThread ? "automates " : "turns ") + juce::String (index) + " to " + juce::String (position));

                if (onOwnThread)
                    Track::run (true, [&] { parameter->setValue (position); });
                else
                    track.turn (index, position);

                sound.positions[static_cast<size_t> (index)] = parameter->getValue();
                break;
            }

            case 5:
            {
                finishOpening();
                const auto index = random.nextInt (5), controller = 20 + random.nextInt (5);
                note ("learns " + juce::String (controller) + " for " + juce::String (index));
                track.getLearned().assignController (track.knobs, track.findKnob (index), { 0.0, 1.0 }, controller);
                sound.controllers = track.getSound().controllers;
                break;
            }

            case 6: case 7:
            {
                const auto& [file, saved] = presets[static_cast<size_t> (random.nextInt ((int) presets.size()))];
                note ("chooses " + file.getFileName());
                REQUIRE (track.getPresets().loadUserPresetFile (file));
                sound.positions = saved.positions;
                sound.preset = file;
                break;
            }

            case 8: case 9:
            {
                const auto& [project, saved] = projects[static_cast<size_t> (random.nextInt ((int) projects.size()))];
                note ("opens a project");
                track.open (project, onOwnThread);
                sound = saved;
                break;
            }

            case 10:
            {
                note ("saves a preset");
                const auto preset = track.getPresets().createUserPresetTree();
                judge.getPresets().loadUserPreset (preset, false);
                const auto differences = judge.getSound().compare (sound, true);
                CAPTURE (history.joinIntoString (", ").toStdString());
                CHECK (differences.toStdString() == "");
                break;
            }

            case 11:
            {
                note ("is new");
                tracks[number] = nullptr;
                tracks[number] = std::make_unique<Track>();
                sound = tracks[number]->getSound();
                break;
            }
        }

        const auto project = tracks[number]->save (random.nextBool());
        judge.open (project, false);
        const auto differences = judge.getSound().compare (sound, false);
        CAPTURE (history.joinIntoString (", ").toStdString());
        REQUIRE (differences.toStdString() == "");

        if (random.nextInt (4) == 0)
            projects.emplace_back (project, sound);

        pumpMessages (random.nextInt (3) == 0 ? random.nextInt (60) : 0);
    }

    MESSAGE (history.size() << " steps");
}
