#include <doctest/doctest.h>

#include "core/controller/SampleManager.h"
#include "core/presets/UserPresetHandler.h"
#include "core/synth/ModulatorSynthChain.h"
#include "tests/plugin/Piano.h"
#include "tests/support/RandomTest.h"

namespace orva::test
{

namespace
{
    /** The product as a host plays it that bypasses it now and then. */
    struct BypassedPiano : PlayedInstrument
    {
        int numOutputs() const override                                  { return piano.plugin->getTotalNumOutputChannels(); }
        void prepare (double sampleRate, int largestBlock) override      { piano.plugin->prepareToPlay (sampleRate, largestBlock); }

        void process (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi) override
        {
            if (isBypassed)
                piano.plugin->processBlockBypassed (audio, midi);
            else
                piano.plugin->processBlock (audio, midi);
        }

        Piano piano;
        std::atomic<bool> isBypassed { false };
    };
}

TEST_CASE ("presets, effects, rooms and the bypass change many times a second, and nothing clicks or hangs")
{
    BypassedPiano played;
    auto& plugin = *played.piano.plugin;
    std::array<juce::MemoryBlock, 3> projects;

    for (auto& project : projects)
    {
        plugin.getUserPresetHandler().loadAdjacentUserPreset (true, false);
        plugin.getStateInformation (project);
    }

    std::vector<RandomPlayer::Action> actions {
        { "step to another preset", [&] (juce::Random& random) { plugin.getUserPresetHandler().loadAdjacentUserPreset (random.nextBool(), false); } },
        { "bypass", [&] (juce::Random& random) { played.isBypassed = random.nextInt (4) == 0; } },
        { "restore a state", [&] (juce::Random& random)
          {
              const auto& project = projects[static_cast<size_t> (random.nextInt (static_cast<int> (projects.size())))];
              plugin.setStateInformation (project.getData(), static_cast<int> (project.getSize()));
          } }
    };

    for (auto* parameter : plugin.getParameters())
        actions.push_back ({ "turn " + parameter->getName (100), [=] (juce::Random& random) { parameter->setValue (random.nextBool() ? 0.0f : random.nextFloat()); } });

    playAtRandom (played, actions, { .releaseSeconds = 30.0, .actionsPerSecond = 20.0, .restartsAudio = false });
}

TEST_CASE ("no control clicks when it jumps from end to end while a note sounds")
{
    Piano piano;
    ClickDetector detector;
    detector.prepare (piano.sampleRate);
    juce::String moved;

    const auto play = [&] (double seconds)
    {
        const auto audio = piano.play (seconds);
        detector.process (audio.getReadPointer (0), audio.getNumSamples(), [&] (ClickDetector::Click click)
        {
            FAIL_CHECK (moved.toStdString() << ": a click of " << juce::Decibels::gainToDecibels (click.size) << " dB");
        });
    };

    for (const auto key : { 40, 64 })
    {
        for (const auto velocity : { 40, 80 })
        {
            for (auto* parameter : piano.plugin->getParameters())
            {
                const auto usual = parameter->getValue();
                moved = parameter->getName (100);
                piano.press (key, velocity);
                play (0.3);

                for (const auto position : { 0.0f, 1.0f, 0.0f, 1.0f, usual })
                {
                    piano.turn (moved, position);
                    play (0.21);
                }

                piano.release (key);
                play (0.5);
            }
        }
    }
}

namespace
{
    /** Plays in real time, since rooms and loudspeakers are computed meanwhile. */
    struct LivePiano
    {
        LivePiano()    { plugin.prepareToPlay (44100.0, 441); }

        /** The level of each 20 ms, in decibels. */
        std::vector<float> play (int numLevels, const juce::MidiMessage& message = {})
        {
            std::vector<float> levels;
            juce::MidiBuffer midi;

            if (message.isNoteOnOrOff())
                midi.addEvent (message, 0);

            for (int i = 0; i < 2 * numLevels; ++i, midi.clear())
            {
                plugin.processBlock (block, midi);
                juce::Thread::sleep (10);

                if (i % 2 != 0)
                    levels.push_back (juce::Decibels::gainToDecibels (block.getRMSLevel (0, 0, 441)));
            }

            return levels;
        }

        std::vector<float> playNote()
        {
            const auto levels = play (8, juce::MidiMessage::noteOn (1, 60, 0.7f));
            play (1, juce::MidiMessage::noteOff (1, 60));
            return levels;
        }

        Piano piano;
        FrontendProcessor& plugin = *piano.plugin;
        juce::AudioBuffer<float> block { plugin.getTotalNumOutputChannels(), 441 };
    };
}

TEST_CASE ("the first note after another preset has its loudspeaker and room from the start")
{
    LivePiano live;
    auto& plugin = live.plugin;
    const auto folder = plugin.getUserPresetHandler().getPaths().getUserPresetFolder();

    const auto load = [&] (const char* name)
    {
        const auto files = folder.findChildFiles (juce::File::findFiles, true, name + juce::String (".preset"));
        REQUIRE (files.size() == 1);
        plugin.getUserPresetHandler().loadUserPresetFile (files[0]);

        do live.play (1);
        while (plugin.getSampleManager().isProcessorPending (plugin.getMainSynthChain()) || plugin.getKillStateHandler().getState() != KillStateHandler::State::Clear);
    };

    const auto checkNote = [&] (const char* name)
    {
        CAPTURE (name);
        const auto first = live.playNote();
        live.play (30);
        live.playNote();        // of the key's other sample
        live.play (30);
        const auto third = live.playNote();

        for (size_t i = 0; i < first.size(); ++i)
        {
            CAPTURE (i);
            CHECK (first[i] == doctest::Approx (third[i]).epsilon (0.05));      // 1.5 dB
        }
    };

    juce::MemoryBlock project;
    load ("Torn Cone");
    plugin.getStateInformation (project);

    for (const auto* name : { "Bar Room", "Torn Cone", "Dry Session", "Growler" })
    {
        load (name);
        checkNote (name);
    }

    load ("Dry Session");
    plugin.setStateInformation (project.getData(), static_cast<int> (project.getSize()));
    checkNote ("a project");
}

} // namespace orva::test
