/*
 * Rebuilds samplers while they are in use and checks that they end up in a proper state.
 * ChangingSampler offers itself to playAtRandom as an instrument, together with named actions that
 * edit samples, load maps or set parameters while a disk is made slow. Afterwards checkSoundsAsNew
 * waits for loading to finish, restores the exported state in a new instance and compares what
 * both play. Two further tests let samplers share one file while its preloaded part grows, and
 * prepare playback on one thread while another adds and removes modules.
 */
#include <doctest/doctest.h>
#include "core/controller/SampleManager.h"
#include "core/synth/ModulatorSynthVoice.h"
#include "core/threads/LockHelpers.h"
#include "modules/synths/ModulatorSynthGroup.h"
#include "tests/sampler/SamplerInstance.h"
#include "tests/sampler/TestDisk.h"
#include "tests/support/AddModule.h"
#include "tests/support/RandomTest.h"

using namespace orva;
using namespace orva::test;

namespace
{
    /** A sampler with two maps: sine waves of two microphones in files of their own, and one in a monolith. */
    struct ChangingSampler : SamplerInstance, PlayedInstrument
    {
        explicit ChangingSampler (bool isInUnison)
        {
            // The sampler made by the base class is replaced by one inside a group. This has to
            // come first, as everything below works on whatever sampler points to.
            if (isInUnison)
            {
                auto& root = *instance.getMainSynthChain();
                root.getHandler()->remove (sampler);
                group = &dynamic_cast<ModulatorSynthGroup&> (addModule (root, "SynthGroup", "Group"));
                group->setAttribute (ModulatorSynthGroup::UnisonoVoiceAmount, 3.0f, juce::dontSendNotification);
                sampler = &dynamic_cast<ModulatorSampler&> (addModule (*group, "StreamingSampler", "Sampler"));
            }

            addModule (dynamic_cast<ModulatorChain&> (*sampler->getChildProcessor (ModulatorSampler::SampleStartModulation)), "Velocity", "Start");
            juce::AudioBuffer<float> wave (1, 90000);

            for (int i = 0; i < wave.getNumSamples(); ++i)
                wave.setSample (0, i, 0.2f * std::sin (juce::MathConstants<float>::twoPi * 261.6f / 44100.0f * (float) i));

            // The wave rises over 300 frames, falls from frame 30000 to 70000 and is silent from
            // there on. Both values that the test uses for SampleEnd, 70000 and 90000, therefore
            // cut it where nothing sounds.
            wave.applyGainRamp (0, 0, 300, 0.0f, 1.0f);
            wave.applyGainRamp (0, 30000, 40000, 1.0f, 0.0f);
            wave.clear (70000, 20000);

            for (const auto* name : { "close.wav", "room.wav", "second.wav" })
                folder.addWave (name, wave);

            folder.addMonolith ("Mono.ch1", wave);

            auto twoMics = makeSample ("close.wav", { { "LoopEnabled", 1 }, { "LoopStart", 20000 }, { "LoopEnd", 30000 }, { "LoopXFade", 2000 } });
            twoMics.appendChild ({ "file", { { "FileName", "{PROJECT_FOLDER}close.wav" } } }, nullptr);
            twoMics.appendChild ({ "file", { { "FileName", "{PROJECT_FOLDER}room.wav" } } }, nullptr);

            auto inMonolith = makeSample ("mono.wav", { { "MonolithOffset", 0 }, { "MonolithLength", wave.getNumSamples() }, { "SampleRate", 44100.0 } });
            auto single = makeSample ("second.wav");

            // For when their loops are switched on: one from the start of the file has nothing before it to fade in, and jumps at every turn.
            for (auto* sample : { &inMonolith, &single })
                sample->setProperty ("LoopStart", 20000, nullptr).setProperty ("LoopXFade", 2000, nullptr);

            // The names in MicPositions match the two file children of the first sample in number
            // and order.
            maps.push_back ({ "samplemap", { { "ID", "Mics" }, { "MicPositions", "Close;Room;" } }, { twoMics } });
            maps.push_back ({ "samplemap", { { "ID", "Mono" }, { "SaveMode", 2 }, { "MicPositions", ";" } }, { inMonolith } });
            maps.push_back ({ "samplemap", { { "ID", "Single" } }, { single } });
            sampler->loadEmbeddedValueTree (maps[0]);
        }

        int numOutputs() const override                                  { return 2; }
        void prepare (double sampleRate, int largestBlock) override      { instance.prepareForPlayback (sampleRate, largestBlock); }
        void process (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi) override    { instance.renderBlock (audio, midi); }

        // The action keeps a copy of the values but only a pointer to this object, which has to
        // outlive it. It reads sampler when it runs, not when it is made.
        RandomPlayer::Action setTo (ModulatorSampler::Parameters parameter, std::vector<float> values)
        {
            return { sampler->getIdentifierForParameterIndex (parameter).toString(), [=, this] (juce::Random& random)
            {
                sampler->setAttribute (parameter, values[(size_t) random.nextInt ((int) values.size())], juce::sendNotification);
            } };
        }

        RandomPlayer::Action change (const juce::Identifier& property, std::vector<int> values)
        {
            return { "change " + property.toString(), [=, this] (juce::Random& random)
            {
                const LockHelpers::SafeLock lock (&instance, LockHelpers::Type::SampleLock);    // an edit of a map that is loading is lost

                // Only the first sample of the current map is edited; with an empty map the action
                // does nothing.
                if (auto sample = getMap().getData().getChild (0); sample.isValid())
                    sample.setProperty (property, values[(size_t) random.nextInt ((int) values.size())], nullptr);
            } };
        }

        std::vector<juce::ValueTree> maps;
        ModulatorSynthGroup* group = nullptr;
    };

    /** One key after the other, offline. */
    juce::AudioBuffer<float> playKeys (MainController& instance)
    {
        // Each key takes 250 blocks: it is pressed in the first and released in block 200, which
        // leaves 50 blocks or 25600 frames for its end. Block 450 thus releases key 60, as 450 /
        // 250 is 1 and 450 % 250 is 200.
        constexpr int blockSize = 512, blocksPerKey = 250;
        const std::array keys { 48, 60, 67, 72 };
        juce::AudioBuffer<float> all (2, (int) keys.size() * blocksPerKey * blockSize);
        instance.setNonRealtime (true);
        instance.prepareForPlayback (44100.0, blockSize);

        for (int i = 0; i * blockSize < all.getNumSamples(); ++i)
        {
            const auto key = keys[(size_t) (i / blocksPerKey)];
            juce::MidiBuffer midi;

            if (i % blocksPerKey == 0)
                midi.addEvent (juce::MidiMessage::noteOn (1, key, 1.0f), 0);
            else if (i % blocksPerKey == 200)
                midi.addEvent (juce::MidiMessage::noteOff (1, key), 0);

            juce::AudioBuffer<float> block (all.getArrayOfWritePointers(), 2, i * blockSize, blockSize);
            instance.renderBlock (block, midi);
        }

        return all;
    }

    /** Whatever has happened to an instance, it sounds as a new one with its state does. */
    void checkSoundsAsNew (MainController& instance)
    {
        {
            // Changes from the random playing may still wait for the message loop or the loading
            // thread, and the state is exported only after them. The scope ends the background
            // audio before playKeys renders the same instance itself.
            const BackgroundAudio audio (instance);
            pumpMessages (300);
            REQUIRE (waitUntil ([&] { return ! instance.getSampleManager().isPreloading(); }, 10000));
        }

        const auto state = instance.getMainSynthChain()->exportAsValueTree();
        CAPTURE (state.toXmlString());
        // The new instance gets nothing but the exported state, so whatever the old one still
        // carries from its past shows up as a difference.
        HeadlessInstance other { SamplerInstance::makeParts() };
        other.setRoot (std::make_unique<ModulatorSynthChain> (&other, "Root", 64)).restoreFromValueTree (state);

        const auto expected = playKeys (other);
        // Two silent instances would also sound the same.
        CHECK (expected.getMagnitude (0, expected.getNumSamples()) > 0.01f);
        checkSameAudio (playKeys (instance), expected, -80.0);
    }
}

static void playAndChange (bool isInUnison)
{
    using Sampler = ModulatorSampler;
    ChangingSampler player (isInUnison);
    auto& sampler = *player.sampler;
    // Declared after player, whose folder it uses, so that it is destroyed first.
    TestDisk disk (player.folder.folder);

    playAtRandom (player, {
        { "slow disk", [&] (juce::Random& random) { disk.millisecondsForRead = random.nextBool() ? random.nextInt (40) : 0; } },
        player.change ("SampleStart", { 0, 1000, 15000 }),
        player.change ("SampleStartMod", { 0, 1000, 15000 }),
        player.change ("SampleEnd", { 70000, 90000 }),
        player.change ("LoopEnabled", { 0, 1 }),
        player.change ("LoopEnd", { 25000, 40000, 65000 }),
        player.change ("LoopXFade", { 1000, 5000 }),
        player.change ("Reversed", { 0, 1 }),
        player.change ("Volume", { -12, 0 }),
        player.change ("Pan", { -100, 0, 50 }),
        player.change ("Pitch", { -50, 0, 50 }),
        player.change ("SampleState", { 0, 1 }),
        { "load a map", [&] (juce::Random& random) { sampler.loadEmbeddedValueTree (player.maps[(size_t) random.nextInt ((int) player.maps.size())].createCopy()); } },
        { "switch a microphone", [&] (juce::Random& random)
        {
            // Index 1 is the second microphone, which is Room in the first map. The flag is set
            // first, as the purge goes by it.
            sampler.getChannelData (1).enabled = random.nextBool();
            sampler.purgeDisabledMicPositions();
        } },
        { "disk mode", [&] (juce::Random& random) { player.instance.getSampleManager().setDiskMode (random.nextInt (2)); } },
        { "purge and load again", [&] (juce::Random&)
        {
            // Both values are set in one action, so that no other action comes in between.
            for (auto value : { 1.0f, 0.0f })
                sampler.setAttribute (Sampler::Purged, value, juce::sendNotification);
        } },
        { "sort by group", [&] (juce::Random& random) { sampler.setSortByRRGroup (random.nextBool()); } },
        player.setTo (Sampler::PreloadSize, { -1.0f, 2000.0f, 8192.0f, 20000.0f }),
        player.setTo (Sampler::BufferSize, { 1024.0f, 4096.0f, 16384.0f }),
        player.setTo (Sampler::VoiceAmount, { 40.0f, 64.0f }),
        player.setTo (Sampler::Reversed, { 0.0f, 1.0f }),
        player.setTo (Sampler::SamplerRepeatMode, { 0.0f, 1.0f, 2.0f, 3.0f }),
        player.setTo (Sampler::CrossfadeGroups, { 0.0f, 1.0f })
    }, { .actionsPerSecond = 4 });

    // The comparison has a limit of ten seconds for loading, which a slow disk could use up.
    disk.millisecondsForRead = 0;

    {
        // The last action on SampleState may have left a sample at 1. The lock keeps a map from
        // being loaded during the loop, as in change.
        const LockHelpers::SafeLock lock (&player.instance, LockHelpers::Type::SampleLock);

        for (auto sample : player.getMap().getData())
            sample.setProperty ("SampleState", 0, nullptr);
    }

    if (player.group != nullptr)        // the voices of a unison start at random places
        player.group->setAttribute (ModulatorSynthGroup::UnisonoVoiceAmount, 1.0f, juce::dontSendNotification);

    checkSoundsAsNew (player.instance);
}

TEST_CASE ("a sampler is rebuilt while it plays from a slow disk")              { playAndChange (false); }
TEST_CASE ("a sampler in a unison is rebuilt while it plays from a slow disk")  { playAndChange (true); }

TEST_CASE ("two samplers share a file, and one loads more of it while the host asks for no audio")
{
    SamplerInstance test;
    auto& root = *test.instance.getMainSynthChain();
    auto& other = dynamic_cast<ModulatorSampler&> (addModule (root, "StreamingSampler", "Other"));
    test.folder.addWave ("a.wav", olac::test::makeSignal (1, 90000));

    for (auto* sampler : { test.sampler, &other })
        sampler->loadEmbeddedValueTree ({ "samplemap", {}, { SamplerInstance::makeSample ("a.wav") } });

    // The test is about one object used by both samplers, so it goes no further if each has loaded
    // the file for itself.
    const auto* shared = test.getSound (0)->getStreamingSound();
    REQUIRE (shared == dynamic_cast<ModulatorSamplerSound&> (*other.getSound (0)).getStreamingSound());

    juce::AudioBuffer<float> audio (2, 64);
    juce::MidiBuffer midi;
    test.instance.prepareForPlayback (44100.0, audio.getNumSamples());

    for (const auto key : { 60, 61 })
        midi.addEvent (juce::MidiMessage::noteOn (1, key, 1.0f), 0);

    for (int i = 0; i < 20; ++i, midi.clear())
        test.instance.renderBlock (audio, midi);

    REQUIRE (test.sampler->countActiveVoices() == 2);
    const auto memoryBefore = shared->getMemoryUsage();
    // Only the other sampler asks for more, but the memory belongs to both. No block is rendered
    // while waiting, so the loading must get done without the help of the audio callback.
    other.setAttribute (ModulatorSampler::PreloadSize, 20000.0f, juce::dontSendNotification);
    REQUIRE (waitUntil ([&] { return shared->getMemoryUsage() > memoryBefore; }, 5000));

    // Counted at the root, so that the voices of both samplers have to be gone, not just those of
    // the one that was changed.
    CHECK (root.countActiveVoices() == 0);      // they had read what is gone
    test.instance.renderBlock (audio, midi);
}

TEST_CASE ("a host starts its audio anew while modules come and go and a sampler makes other voices")
{
    SamplerInstance f;
    auto& root = *f.instance.getMainSynthChain();
    f.instance.prepareForPlayback (44100.0, 64);
    std::atomic<bool> isDone { false };

    std::thread changes ([&]
    {
        for (int i = 0; i < 200; ++i)
        {
            auto& added = addModule (root, "SineSynth", "Added");
            f.sampler->setVoiceAmount (4 + i % 4);

            // One in 20 stays, so that ten added synths are left for the checks at the end.
            if (i % 20 != 0)
                root.getHandler()->remove (&added);
        }

        isDone = true;
    });

    // The remainder is taken before the shift, so the block sizes run through 64, 128 and so on up
    // to 2048, while the rate alternates. Each call thus changes the rate that modules added
    // meanwhile have to take over.
    for (int i = 0; ! isDone; ++i)
        f.instance.prepareForPlayback (i % 2 == 0 ? 48000.0 : 44100.0, 64 << i % 6);

    // The checks below read the chain without a lock, so the other thread has to be done with it.
    changes.join();

    // A synth added in the middle of a preparation could miss it and keep an old rate or block
    // size. Each one has to agree with the root now, and its voice buffer has to hold the largest
    // block.
    for (int i = 0; i < root.getHandler()->getNumProcessors(); ++i)
    {
        const auto& synth = dynamic_cast<ModulatorSynth&> (*root.getHandler()->getProcessor (i));
        CHECK (synth.getSampleRate() == root.getSampleRate());
        CHECK (synth.getLargestBlockSize() == root.getLargestBlockSize());
        CHECK (synth.getSynthVoice (0)->getVoiceBuffer().getNumSamples() >= root.getLargestBlockSize());
    }
}
