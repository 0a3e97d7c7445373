/*
 * Plays groups of synthesisers and compares the sound with values worked out by hand: unison, FM,
 * shared voices, and children that come and go while notes sound. A test adds children to a
 * player, sets the group's attributes, sends notes and renders; a first short render is usually
 * thrown away, so that the measured audio holds a settled tone. Another test adds modules as a
 * user would and scripts the answers to the questions this raises.
 */
#include <doctest/doctest.h>
#include "core/controller/SamplerModule.h"
#include "core/effects/EffectProcessorChain.h"
#include "modules/synths/ModulatorSynthGroup.h"
#include "modules/synths/NoiseSynth.h"
#include "modules/synths/WaveSynth.h"
#include "tests/modules/synths/SynthPlayer.h"
#include "tests/support/AddModule.h"
#include "tests/support/Messages.h"
#include "tests/support/ScriptedPrompt.h"
#include "tests/support/player/RunLength.h"

using namespace orva;
using namespace orva::test;

namespace
{
    struct GroupPlayer : SynthPlayer<ModulatorSynthGroup>
    {
        using SynthPlayer::SynthPlayer;

        template <class Synth>
        Synth& addChild (float gain = 1.0f)
        {
            // The handler takes ownership below, so the returned reference is good only until the
            // child is removed.
            auto added = std::make_unique<Synth> (&instance, "Child" + juce::String (synth.getHandler()->getNumProcessors()), 32);
            auto& child = *added;
            // With the gain chain empty, no modulator shapes the level, and a test can expect a
            // sine to peak at exactly the gain it asked for.
            child.getGainChain()->getHandler()->clear();
            child.setInternalAttribute (ModulatorSynth::Gain, gain);
            synth.getHandler()->add (std::move (added), nullptr);
            return child;
        }
    };
}

TEST_CASE ("a unison plays detuned voices between the sides")
{
    for (const auto rate : { 44100.0, 192000.0 })
    {
        GroupPlayer player (rate, 480);
        player.addChild<SineSynth>();
        player.set ({ { ModulatorSynthGroup::UnisonoVoiceAmount, 8.0f }, { ModulatorSynthGroup::UnisonoDetune, 1.0f }, { ModulatorSynthGroup::UnisonoSpread, 1.0f } });
        player.noteOn (69);
        player.render (0.1);
        CHECK (player.synth.countActiveVoices() == 8);
        // Neighbouring voices are 2/7 of a semitone apart, about 7 Hz here, so the measurement
        // needs a long stretch of audio to tell them apart.
        const auto audio = player.render (2.0);

        for (int i = 0; i < 8; ++i)
        {
            CAPTURE (i);
            // Voice 0 has place -1 and plays 415.3 Hz, one semitone down; voice 7 has place 1 and
            // plays 466.2 Hz.
            const auto place = 2.0 * i / 7.0 - 1.0, frequency = 440.0 * std::exp2 (place / 12.0);
            // The angle runs from 0 (left only) to a quarter turn (right only), so a voice keeps
            // its power wherever it sits. The gain is 0.5 for eight voices; with one voice in the
            // middle the same formula gives sqrt (2) * cos (45 degrees) = 1.
            const auto angle = (place + 1.0) * juce::MathConstants<double>::pi / 4.0, gain = std::sqrt (2.0 / 8.0);
            // Approx adds 1 to the size of the values before it applies epsilon, so the tolerance
            // is still 0.02 where a level of 0 is expected, as for voice 0 on the right.
            CHECK (player.getLevel (audio, frequency, 0) == doctest::Approx (gain * std::cos (angle)).epsilon (0.02));
            CHECK (player.getLevel (audio, frequency, 1) == doctest::Approx (gain * std::sin (angle)).epsilon (0.02));
        }

        player.noteOff (69);
        player.render (0.1);
        CHECK (player.synth.countActiveVoices() == 0);
        CHECK_FALSE (player.synth.isSounding());
    }
}

TEST_CASE ("a modulated detune moves evenly, however long the blocks are")
{
    GroupPlayer player (48000.0, 2048);
    player.addChild<SineSynth>();
    player.set ({ { ModulatorSynthGroup::UnisonoVoiceAmount, 2.0f }, { ModulatorSynthGroup::UnisonoDetune, 1.0f } });     // each on its side
    addModule (dynamic_cast<Chain&> (*player.synth.getChildProcessor (ModulatorSynthGroup::DetuneModulation)), "LFO", "Sweep");
    // Note 93 is 1760 Hz, or about 27 samples a period. A block of 2048 samples holds some 18
    // groups of four periods, so a detune that moved once a block would show as a jump between two
    // groups.
    player.noteOn (93);
    player.render (0.1);
    const auto audio = player.render (0.5);

    std::vector<double> periods;        // four at a time
    auto lastStart = 0.0;

    for (int i = 1, numStarts = 0; i < audio.getNumSamples(); ++i)
    {
        const auto before = audio.getSample (0, i - 1), after = audio.getSample (0, i);

        // The counter moves only on an upward crossing, as it is tested last; the 1st, 5th, 9th
        // and so on are kept. Four periods together make the error in placing a crossing matter
        // less.
        if (before <= 0.0f && after > 0.0f && numStarts++ % 4 == 0)
        {
            // A straight line between the two samples finds the crossing: from -1 to 3 it lies 3/4
            // of a sample before i.
            const auto start = i - after / (after - before);
            periods.push_back (start - std::exchange (lastStart, start));
        }
    }

    // The first entry is counted from sample 0 and not from a crossing, so it is left out here and
    // in the loop below.
    const auto [shortest, longest] = std::minmax_element (periods.begin() + 1, periods.end());
    // Without this, a detune that did not move at all would pass the evenness check.
    CHECK (*longest / *shortest > 1.02);

    for (size_t i = 2; i < periods.size(); ++i)
        CHECK (std::abs (periods[i] / periods[i - 1] - 1.0) < 0.003);
}

TEST_CASE ("an FM pair has the sidebands of its index")
{
    for (const auto rate : { 44100.0, 192000.0 })
    {
        GroupPlayer player (rate);
        player.addChild<SineSynth>();
        auto& modulator = player.addChild<SineSynth> (0.5f);
        modulator.setInternalAttribute (SineSynth::SemiTones, -12.0f);    // index 0.5 * 880 / 440
        // The two indices count the children from 1, so the first child is the carrier and the
        // second its modulator.
        player.set ({ { ModulatorSynthGroup::EnableFM, 1.0f }, { ModulatorSynthGroup::CarrierIndex, 1.0f }, { ModulatorSynthGroup::ModulatorIndex, 2.0f } });
        CHECK (player.synth.isFmSetUp());

        player.noteOn (81);
        player.render (0.1);
        const auto audio = player.render (1.0);
        // Sidebands lie at 880 + n * 440 Hz with the level J_n (1). The one for n = -4 falls on
        // -880 Hz, which is 880 Hz with its sign turned, hence 0.7652 - 0.0025.
        CHECK (player.getLevel (audio, 880.0) == doctest::Approx (std::cyl_bessel_j (0, 1.0) - std::cyl_bessel_j (4, 1.0)).epsilon (0.03));
        CHECK (player.getLevel (audio, 1320.0) == doctest::Approx (std::cyl_bessel_j (1, 1.0)).epsilon (0.05));
        CHECK (player.getLevel (audio, 1760.0) == doctest::Approx (std::cyl_bessel_j (2, 1.0)).epsilon (0.05));

        // A child cannot modulate itself: with both indices at 1 there is no pair.
        player.set ({ { ModulatorSynthGroup::ModulatorIndex, 1.0f } });
        CHECK_FALSE (player.synth.isFmSetUp());
    }
}

TEST_CASE ("an FM pair sounds up to half the sample rate, where its modulator may pass that")
{
    for (const auto& [octaves, expected] : { std::pair { 4.0f, std::sqrt (0.5) }, { 5.0f, 0.0 } })     // 14 and 28 kHz
    {
        CAPTURE (octaves);
        GroupPlayer player (44100.0);
        player.addChild<SineSynth>().setInternalAttribute (SineSynth::OctaveTranspose, octaves);
        player.addChild<SineSynth>().setInternalAttribute (SineSynth::SemiTones, -35.0f);      // slow enough for a fade
        // The modulator has full gain, so by the index rule of the test above it swings the 14080
        // Hz carrier by as much again, up to 28160 Hz and past the limit of 22050. The level must
        // stay that of a full sine, sqrt (0.5). With five octaves the carrier itself is over the
        // limit, and silence is expected.
        player.set ({ { ModulatorSynthGroup::EnableFM, 1.0f }, { ModulatorSynthGroup::CarrierIndex, 1.0f }, { ModulatorSynthGroup::ModulatorIndex, 2.0f } });

        player.noteOn (81);
        player.render (0.1);
        const auto audio = player.render (0.5);
        CHECK (audio.getRMSLevel (0, 0, audio.getNumSamples()) == doctest::Approx (expected).epsilon (0.01));
    }
}

TEST_CASE ("a group plays its children as one synthesiser")
{
    GroupPlayer player;
    auto& first = player.addChild<SineSynth> (0.5f);
    auto& second = player.addChild<SineSynth> (0.25f);
    second.setInternalAttribute (SineSynth::OctaveTranspose, 1.0f);

    player.noteOn (69);
    player.render (0.1);
    const auto both = player.render (0.5);
    CHECK (player.getLevel (both, 440.0) == doctest::Approx (0.5).epsilon (0.01));
    CHECK (player.getLevel (both, 880.0) == doctest::Approx (0.25).epsilon (0.01));

    // One voice in each child.
    CHECK (player.synth.countActiveVoices() == 2);
    CHECK (first.displayLevels[1] == 0.5f);

    // A key that is struck again leaves one older note.

    for (int i = 0; i < 4; ++i)
    {
        player.noteOn (69);
        player.render (0.1);
    }

    // Five strikes so far, yet only the newest note and one older one remain, each with a voice in
    // both children.
    CHECK (player.synth.countActiveVoices() == 4);

    auto removed = player.synth.getHandler()->remove (&first);
    // The voices of the removed child go at once, without a render in between.
    CHECK (player.synth.countActiveVoices() == 2);
    CHECK (removed->displayLevels[1] == 0.0f);
    // The child is destroyed before the next render, so the group must hold nothing that still
    // points to it.
    removed = nullptr;
    CHECK (player.getLevel (player.render (0.5), 440.0) < 0.001);

    // More notes than there are voices
    player.set ({ { ModulatorSynthGroup::UnisonoVoiceAmount, 8.0f } });

    // The remaining child has 32 voices, enough for four notes of eight. No key is released in
    // this loop, so older notes must make room, and the newest must be heard each time. The child
    // plays an octave up, hence 880 Hz for note 69.
    for (int note = 40; note < 60; ++note)
    {
        player.noteOn (note);
        const auto audio = player.render (0.05);
        CHECK (player.getLevel (audio, 880.0 * std::exp2 ((note - 69) / 12.0)) > 0.01);
        CHECK (player.synth.countActiveVoices() <= 32);
    }

    // Goes up to 69 because that key is still held from the strikes above.
    for (int note = 40; note < 70; ++note)
        player.noteOff (note);

    player.render (0.1);
    CHECK (player.synth.countActiveVoices() == 0);
    CHECK_FALSE (player.synth.isSounding());
}

TEST_CASE ("a person is asked before a module that they add to a group is changed")
{
    struct Sampler : SineSynth, SamplerModule
    {
        Sampler (MainController* controller, int numVoices) : SineSynth (controller, "Sampler", numVoices) {}

        bool isPreloadRefreshDeferred() const override      { return false; }
        juce::String findMissingSample() const override     { return {}; }
        void preloadAllSamples() override                   {}
        void setPreloadMultiplier (int) override            {}
        // Only records the request; as the field starts at 0, a 16 later on proves that the group
        // made the call.
        void setVoiceAmount (int amount) override           { voiceAmount = amount; }

        int voiceAmount = 0;
    };

    ControllerParts parts;
    parts.createUserPrompt = [] (MainController&) { return std::make_unique<ScriptedPrompt>(); };
    HeadlessInstance instance (std::move (parts));
    auto& prompt = static_cast<ScriptedPrompt&> (instance.getUserPrompt());
    registerModules();

    auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 16));
    root.getHandler()->add (std::make_unique<ModulatorSynthGroup> (&instance, "Group", 16), nullptr);
    auto& group = dynamic_cast<ModulatorSynthGroup&> (*root.getHandler()->getProcessor (0));
    auto& children = *group.getHandler();

    const auto makeSynthWithEffect = [&]
    {
        auto synth = std::make_unique<SineSynth> (&instance, "Sine", 16);
        auto& effects = synth->getEffectChain();
        addModule (effects, "SimpleGain", "Gain");
        return synth;
    };

    prompt.answers = { false };
    children.addForUser (makeSynthWithEffect(), nullptr);
    CHECK (waitUntil ([&] { return prompt.answers.empty(); }));
    // The answer is used up before its outcome is known, so messages run a little longer to give a
    // wrongly added module time to appear.
    pumpMessages (50);
    CHECK (children.getNumProcessors() == 0);

    prompt.answers = { true };
    children.addForUser (makeSynthWithEffect(), nullptr);
    CHECK (waitUntil ([&] { return children.getNumProcessors() == 1; }));
    CHECK (dynamic_cast<ModulatorSynth&> (*children.getProcessor (0)).getEffectChain().getNumChildProcessors() == 0);

    prompt.answers = { true };
    // Made with 8 voices for a group of 16, so the question is about voices and not effects.
    children.addForUser (std::make_unique<Sampler> (&instance, 8), nullptr);
    CHECK (waitUntil ([&] { return children.getNumProcessors() == 2; }));
    CHECK (dynamic_cast<Sampler&> (*children.getProcessor (1)).voiceAmount == 16);

    REQUIRE (prompt.shown.size() == 3);
    CHECK (prompt.shown[0].title == "Effects detected");
    CHECK (prompt.shown[2].title == "Different Voice Amount detected");

    // Nothing to change, nothing to ask
    children.addForUser (std::make_unique<Sampler> (&instance, 16), nullptr);
    CHECK (waitUntil ([&] { return children.getNumProcessors() == 3; }));
    CHECK (prompt.shown.size() == 3);
}

TEST_CASE ("random: the children of a group change while notes sound")
{
    GroupPlayer player;
    juce::Random random (randomTestSeed());

    std::array<bool, 128> held {};

    // Two of the eight draws change nothing, so notes also play on through an unchanged group.
    for (int i = 0; i < (isLongRun() ? 100000 : 400); ++i)
    {
        const auto numChildren = player.synth.getHandler()->getNumProcessors();

        switch (random.nextInt (8))
        {
            case 0: if (numChildren < 5) player.addChild<SineSynth> (0.1f); break;
            case 1: if (numChildren < 5) player.addChild<WaveSynth> (0.1f); break;
            // The child is dropped at once, even if its voices are sounding.
            case 2: if (numChildren > 0) player.synth.getHandler()->remove (player.synth.getHandler()->getProcessor (random.nextInt (numChildren))); break;
            case 3: player.set ({ { ModulatorSynthGroup::UnisonoVoiceAmount, static_cast<float> (1 + random.nextInt (10)) } }); break;
            // Sets EnableFM or one of the two attributes after it to 0 to 3, so an index can be 0,
            // name a child that is not there, or match the other index.
            case 4: player.set ({ { ModulatorSynthGroup::EnableFM + random.nextInt (3), static_cast<float> (random.nextInt (4)) } }); break;
            case 5: player.set ({ { ModulatorSynthGroup::KillSecondVoices, static_cast<float> (random.nextInt (2)) } }); break;
            default: break;
        }

        for (int j = 0; j < 3; ++j)
        {
            const auto note = 40 + random.nextInt (20);
            auto& isHeld = held[static_cast<size_t> (note)];
            // A key can be drawn twice in one step, and then goes on and off with no audio
            // between.
            isHeld ? player.noteOff (note) : player.noteOn (note);
            isHeld = ! isHeld;
        }

        // At most 5 ms, so that the next change often lands while a fade is still running.
        const auto audio = player.render (0.005 * random.nextFloat());
        CHECK (audio.getMagnitude (0, audio.getNumSamples()) < 100.0f);
    }

    // Releases the whole range the loop draws from, whether or not a key is held.
    for (int note = 40; note < 60; ++note)
        player.noteOff (note);

    player.render (0.2);
    CHECK (player.synth.countActiveVoices() == 0);
    CHECK_FALSE (player.synth.isSounding());
}
