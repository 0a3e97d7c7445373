#include <doctest/doctest.h>
#include "core/controller/SampleManager.h"
#include "core/synth/ModulatorSynthVoice.h"
#include "tests/sampler/SamplerInstance.h"
#include "tests/support/AddModule.h"
#include "tests/support/RandomTest.h"

using namespace orva;
using namespace orva::test;

namespace
{
    /** A sampler with two maps: sine waves of two microphones in files of their own, and one in a monolith. */
    struct ChangingSampler : SamplerInstance, PlayedInstrument
    {
        ChangingSampler()
        {
            juce::AudioBuffer<float> wave (1, 90000);

            for (int i = 0; i < wave.getNumSamples(); ++i)
                wave.setSample (0, i, 0.2f * std::sin (juce::MathConstants<float>::twoPi * 261.6f / 44100.0f * (float) i));

            wave.applyGainRamp (0, 0, 300, 0.0f, 1.0f);
            wave.applyGainRamp (0, wave.getNumSamples() - 40000, 40000, 1.0f, 0.0f);

            for (const auto* name : { "close.wav", "room.wav", "second.wav" })
                folder.addWave (name, wave);

            folder.addMonolith ("Mono.ch1", wave);

            auto twoMics = makeSample ("close.wav", { { "LoopEnabled", 1 }, { "LoopStart", 20000 }, { "LoopEnd", 30000 }, { "LoopXFade", 2000 } });
            twoMics.appendChild ({ "file", { { "FileName", "{PROJECT_FOLDER}close.wav" } } }, nullptr);
            twoMics.appendChild ({ "file", { { "FileName", "{PROJECT_FOLDER}room.wav" } } }, nullptr);

            auto inMonolith = makeSample ("mono.wav", { { "MonolithOffset", 0 }, { "MonolithLength", wave.getNumSamples() }, { "SampleRate", 44100.0 } });

            maps.push_back ({ "samplemap", { { "ID", "Mics" }, { "MicPositions", "Close;Room;" } }, { twoMics } });
            maps.push_back ({ "samplemap", { { "ID", "Mono" }, { "SaveMode", 2 }, { "MicPositions", ";" } }, { inMonolith } });
            maps.push_back ({ "samplemap", { { "ID", "Single" } }, { makeSample ("second.wav") } });
            sampler->loadEmbeddedValueTree (maps[0]);
        }

        int numOutputs() const override                                  { return 2; }
        void prepare (double sampleRate, int largestBlock) override      { instance.prepareForPlayback (sampleRate, largestBlock); }
        void process (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi) override    { instance.renderBlock (audio, midi); }

        RandomPlayer::Action setTo (ModulatorSampler::Parameters parameter, std::vector<float> values)
        {
            return { sampler->getIdentifierForParameterIndex (parameter).toString(), [=, this] (juce::Random& random)
            {
                sampler->setAttribute (parameter, values[(size_t) random.nextInt ((int) values.size())], juce::sendNotification);
            } };
        }

        std::vector<juce::ValueTree> maps;
    };
}

TEST_CASE ("a sampler is rebuilt while it plays")
{
    using Sampler = ModulatorSampler;
    ChangingSampler player;
    auto& sampler = *player.sampler;

    playAtRandom (player, {
        { "load a map", [&] (juce::Random& random) { sampler.loadEmbeddedValueTree (player.maps[(size_t) random.nextInt ((int) player.maps.size())].createCopy()); } },
        { "change the loop", [&] (juce::Random& random)
        {
            if (auto sample = sampler.getSampleMap().getData().getChild (0); sample.isValid())
                sample.setProperty ("LoopEnd", 25000 + random.nextInt (40000), nullptr);
        } },
        { "switch a microphone", [&] (juce::Random& random)
        {
            sampler.getChannelData (1).enabled = random.nextBool();
            sampler.purgeDisabledMicPositions();
        } },
        { "disk mode", [&] (juce::Random& random) { player.instance.getSampleManager().setDiskMode (random.nextInt (2)); } },
        { "purge and load again", [&] (juce::Random&)
        {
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
}

TEST_CASE ("two samplers share a file, and one loads more of it while the host asks for no audio")
{
    SamplerInstance test;
    auto& root = *test.instance.getMainSynthChain();
    auto& other = dynamic_cast<ModulatorSampler&> (addModule (root, "StreamingSampler", "Other"));
    test.folder.addWave ("a.wav", olac::test::makeSignal (1, 90000));

    for (auto* sampler : { test.sampler, &other })
        sampler->loadEmbeddedValueTree ({ "samplemap", {}, { SamplerInstance::makeSample ("a.wav") } });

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
    other.setAttribute (ModulatorSampler::PreloadSize, 20000.0f, juce::dontSendNotification);
    REQUIRE (waitUntil ([&] { return shared->getMemoryUsage() > memoryBefore; }, 5000));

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

            if (i % 20 != 0)
                root.getHandler()->remove (&added);
        }

        isDone = true;
    });

    for (int i = 0; ! isDone; ++i)
        f.instance.prepareForPlayback (i % 2 == 0 ? 48000.0 : 44100.0, 64 << i % 6);

    changes.join();

    for (int i = 0; i < root.getHandler()->getNumProcessors(); ++i)
    {
        const auto& synth = dynamic_cast<ModulatorSynth&> (*root.getHandler()->getProcessor (i));
        CHECK (synth.getSampleRate() == root.getSampleRate());
        CHECK (synth.getLargestBlockSize() == root.getLargestBlockSize());
        CHECK (synth.getSynthVoice (0)->getVoiceBuffer().getNumSamples() >= root.getLargestBlockSize());
    }
}
