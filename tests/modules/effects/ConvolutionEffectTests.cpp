/*
 * These tests measure a convolution effect by its sound. They write a small stereo room to a file,
 * play a click through the effect in blocks and compare single samples of the answer with levels
 * worked out from that room. Since a room may arrive some time after it was asked for, most tests
 * first poll until the expected level is heard and only then measure. The test of fast renders
 * does without that wait on purpose, and the one of host choices looks at the file names instead
 * of the sound.
 */
#include <doctest/doctest.h>
#include "core/controller/MainController.h"
#include "core/effects/EffectProcessorChain.h"
#include "modules/effects/ConvolutionEffect.h"
#include "tests/modules/effects/EffectPlayer.h"
#include "tests/support/AddModule.h"
#include "tests/support/Audio.h"
#include "tests/support/Messages.h"
#include "tests/support/TestHome.h"

using namespace orva;
using namespace orva::test;

namespace
{
    /** A click at once and one, half as loud and on the right only, after 100 ms. */
    juce::String writeRoom (const juce::String& name, double sampleRate)
    {
        // The length is 200 ms, so the second click lies in the middle: at 48000 Hz the room has
        // 9600 samples and the echo is sample 4800. Only the right channel has it, so tests for
        // the echo must look at channel 1.
        juce::AudioBuffer<float> room (2, static_cast<int> (sampleRate / 5.0));
        room.clear();
        room.setSample (0, 0, 1.0f);
        room.setSample (1, 0, 1.0f);
        room.setSample (1, static_cast<int> (sampleRate / 10.0), 0.5f);

        const auto file = testHome().getChildFile (name);
        writeWav (file, room, sampleRate);
        return file.getFullPathName();
    }

    struct Room : EffectPlayer
    {
        explicit Room (double rate = 48000.0, int size = 512) : EffectPlayer ("Convolution", rate, size) {}

        // The cast is unchecked: it relies on the type name that the constructor passes on.
        ConvolutionEffect& get()    { return static_cast<ConvolutionEffect&> (*effect); }

        /** Until the sound of a click is as expected. */
        bool waitForEcho (int channel, int sample, float level)
        {
            // Each try renders a new click, as an earlier answer can't show a room that came
            // later. The sleeps alone add up to five seconds before it gives up.
            for (int i = 0; i < 500; ++i)
            {
                const auto answer = playClick();

                if (std::abs (answer.getSample (channel, sample) - level) < 0.002f)
                    return true;

                juce::Thread::sleep (10);
            }

            return false;
        }

        /** A second of silence, then a click and half a second. */
        juce::AudioBuffer<float> playClick()
        {
            // Rounded down to whole blocks, so that the click opens a block and the last block
            // doesn't run past the end: 48000 Hz with blocks of 2048 gives 23 * 2048 = 47104
            // samples.
            const auto second = static_cast<int> (sampleRate) / blockSize * blockSize;
            juce::AudioBuffer<float> all (2, 2 * second);
            all.clear();
            all.setSample (0, second, 1.0f);
            all.setSample (1, second, 1.0f);

            for (int start = 0; start < all.getNumSamples(); start += blockSize)
            {
                // This buffer only refers to the samples of the long one, so what the effect
                // writes lands there in place.
                juce::AudioBuffer<float> block (all.getArrayOfWritePointers(), 2, start, blockSize);
                play (block);
            }

            // Sample 0 of the answer is the moment of the click, so an index is directly the delay
            // in samples.
            juce::AudioBuffer<float> answer (2, second);

            for (int c = 0; c < 2; ++c)
                answer.copyFrom (c, 0, all, c, second, second);

            return answer;
        }
    };
}

TEST_CASE ("Convolution: the room, its predelay and both levels, at any sample rate and block size")
{
    for (const auto& [rate, size] : { std::pair (48000.0, 64), std::pair (48000.0, 2048), std::pair (96000.0, 512) })
    {
        CAPTURE (rate);
        CAPTURE (size);
        Room room (rate, size);
        room.get().setLoadedFile (writeRoom ("room.wav", rate));
        // -6.0206 dB is a factor of 0.5. The wet level still has its default, at which the room
        // sounds at half its level: the echo is 0.5 * 0.5 = 0.25, and at the click dry and wet add
        // up to 0.5 + 0.5 = 1.
        room.set (ConvolutionEffect::DryGain, -6.0206f);
        const auto echo = static_cast<int> (rate / 10.0);
        REQUIRE (room.waitForEcho (1, echo, 0.25f));
        CHECK (room.playClick().getSample (0, 0) == doctest::Approx (1.0).epsilon (0.01));

        room.set (ConvolutionEffect::Predelay, 20.0f);
        room.set (ConvolutionEffect::WetGain, 6.0206f);
        // This answer is dropped: the measured click comes after about two seconds under the new
        // values.
        room.playClick();
        const auto answer = room.playClick();
        // Only the dry half is left at once. The predelay of 20 ms is a fifth of the echo's 100
        // ms, at 48000 Hz 960 samples, so the wet click is at 960 and its echo at 5760, both twice
        // as loud as before.
        CHECK (answer.getSample (1, 0) == doctest::Approx (0.5).epsilon (0.01));
        CHECK (answer.getSample (1, echo / 5) == doctest::Approx (1.0).epsilon (0.01));
        CHECK (answer.getSample (1, echo + echo / 5) == doctest::Approx (0.5).epsilon (0.01));

        room.set (ConvolutionEffect::ProcessInput, 0.0f);
        CHECK (room.playClick().getSample (1, echo / 5) == 0.0f);
    }
}

TEST_CASE ("Convolution: a file that is missing or damaged leaves the sound as it came, and is told")
{
    Room room;
    auto saved = room.get().exportAsValueTree();
    const auto file = testHome().getChildFile ("damaged.wav");
    juce::AudioBuffer<float> noNumbers (2, 1000);

    // One index runs through both channels: i = 5 is channel 1, sample 2.
    for (int i = 0; i < 2000; ++i)
        noNumbers.setSample (i % 2, i / 2, std::numeric_limits<float>::quiet_NaN());

    writeWav (file, noNumbers, 48000.0);

    for (const auto& name : { juce::String ("{PROJECT_FOLDER}gone.wav"), file.getFullPathName() })
    {
        CAPTURE (name);
        saved.setProperty ("FileName", name, nullptr);
        room.get().restoreFromValueTree (saved);
        CHECK (room.waitForEcho (0, 0, 1.0f));
        // The reference is kept as it was given, wildcard included, even though no room came of
        // it.
        CHECK (room.get().exportAsValueTree()["FileName"].toString() == name);

        // The restored state already holds this name, so it is emptied first to make the next call
        // a real change.
        room.get().setLoadedFile ({});
        room.get().setLoadedFile (name);
        CHECK (room.waitForEcho (0, 0, 1.0f));

        room.get().setLoadedFile (writeRoom ("good.wav", 48000.0));
        CHECK (room.waitForEcho (1, 4800, 0.25f));
        // With a room loaded and the dry level at its default, only the wet half is heard. This
        // tells it from the 1.0 of an effect that passes its input on.
        CHECK (room.playClick().getSample (0, 0) == doctest::Approx (0.5).epsilon (0.01));
    }
}

TEST_CASE ("Convolution: a room that a host chooses while it plays is loaded on the message thread, and the last choice counts")
{
    Room room;
    const auto hall = writeRoom ("hall.wav", 48000.0), cellar = writeRoom ("cellar.wav", 48000.0);

    const auto chooseWhilePlaying = [&] (const juce::String& file)
    {
        // The guard ends with the lambda, so only the choice itself counts as made on the audio
        // thread; the checks below run outside it.
        const KillStateHandler::ScopedAudioThread audioThread (room.get().getMainController()->getKillStateHandler());
        room.get().setLoadedFile (file);
    };

    chooseWhilePlaying (hall);
    CHECK (room.get().getFileName() == "");
    CHECK (waitUntil ([&] { return room.get().getDisplayedFile().reference == hall; }));

    chooseWhilePlaying (cellar);
    room.get().setLoadedFile ({});      // as by a preset that comes meanwhile
    // Gives the postponed choice of the cellar time to arrive. Without this the check would end
    // before a late message could replace the newer, empty choice.
    pumpMessages (100);
    CHECK (room.get().getFileName() == "");
}

TEST_CASE ("Convolution: a render that is faster than real time has the room from the start, also by a host that doesn't say so")
{
    registerModules();

    for (const auto isDeclared : { true, false })
    {
        CAPTURE (isDeclared);
        HeadlessInstance instance;
        auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 8));
        auto& room = dynamic_cast<ConvolutionEffect&> (addModule (root.getEffectChain(), "Convolution", "Room"));
        room.setLoadedFile (writeRoom ("offline.wav", 48000.0));
        instance.setNonRealtime (isDeclared);

        for (const auto rate : { 44100.0, 48000.0 })        // one right after the other
        {
            CAPTURE (rate);
            // The first block follows at once, without polling, so the room must be complete when
            // this returns or by the time that block is rendered.
            instance.prepareForPlayback (rate, 512);
            juce::AudioBuffer<float> audio (2, 512);

            for (int c = 0; c < 2; ++c)
                juce::FloatVectorOperations::fill (audio.getWritePointer (c), 1.0f, 512);

            room.beginBlock();
            room.renderMasterBuffer (audio);
            // A steady input of 1 through the first click gives the wet half, 0.5. The echo is far
            // beyond these 512 samples, even at 44100 Hz, where it comes after 4410.
            CHECK (audio.getSample (0, 511) == doctest::Approx (0.5).epsilon (0.05));
        }
    }
}

TEST_CASE ("Convolution: switched off while it rests and on again during a note, it sounds on")
{
    Room room;
    room.get().setLoadedFile (writeRoom ("rested.wav", 48000.0));
    REQUIRE (room.waitForEcho (1, 4800, 0.25f));
    room.playClick();

    juce::AudioBuffer<float> silence (2, 512);
    silence.clear();

    // 200 blocks are 102400 samples, more than ten times the length of the room, so its tail has
    // long died away before the switch.
    for (int i = 0; i < 200; ++i)
        room.play (silence);

    room.effect->setBypassed (true, juce::dontSendNotification);
    room.playLevels (1.0f, 1.0f, 50);
    room.effect->setBypassed (false, juce::dontSendNotification);

    // The steady level on the right is 0.5 from the first click plus 0.25 from the echo; 0.5 alone
    // would mean that the echo got lost.
    CHECK (room.playLevels (1.0f, 1.0f, 14)[1] == doctest::Approx (0.75).epsilon (0.01));      // with the echo, which came during the fade
}
