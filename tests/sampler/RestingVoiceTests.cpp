/*
 * Plays pairs of equal samplers through the same changes and compares their audio block by block,
 * where one of the two has its voices woken before each block. A voice that rests although
 * something has changed would make the two differ. ChangedSampler derives changes, notes and block
 * sizes from a seed, and as its state carries over from block to block, both instances need the
 * same seeds in the same order. The last test instead holds notes in a single sampler and changes
 * a table and a setting under them.
 */
#include <doctest/doctest.h>
#include "core/effects/EffectProcessorChain.h"
#include "core/modulation/ModulatorChain.h"
#include "tests/sampler/SamplerInstance.h"
#include "tests/support/AddModule.h"
#include "tests/support/player/RunLength.h"

using namespace orva;
using namespace orva::test;

namespace
{

/** A sampler with all that moves its voices, which is changed at random. The same seeds do the same to each instance. */
struct ChangedSampler : SamplerInstance
{
    static constexpr int length = 60000, numSamples = 3, blockSize = 512;

    explicit ChangedSampler (int numChannels = 1)
    {
        juce::ValueTree map ("samplemap", { { "ID", "Map" }, { "SaveMode", 2 }, { "MicPositions", ";" } });
        const auto wave = olac::test::makeSignal (numChannels, numSamples * length);
        folder.addMonolith ("Map.ch1", wave);

        // The samples lie end to end in the monolith, 60000 frames each, at 48000, 72000 and 96000
        // Hz. Only the second one loops.
        for (int i = 0; i < numSamples; ++i)
            map.appendChild (makeSample (juce::String (i) + ".wav", { { "MonolithOffset", i * length }, { "MonolithLength", length }, { "SampleRate", 24000.0 * (i + 2) }, { "RRGroup", i + 1 },
                                                                       { "LoopEnabled", i == 1 }, { "LoopStart", 20000 }, { "LoopEnd", 33000 } }), nullptr);

        sampler->setAttribute (ModulatorSampler::RRGroupAmount, numSamples, juce::dontSendNotification);
        sampler->loadEmbeddedValueTree (map);

        // Other code finds the modules by the order they are added in: 0 to 2 are in the gain, 3
        // to 5 in the pitch, 6 is the filter, 7 and 8 are in the crossfade. A module put in
        // between shifts the indices after it, such as the 4 below and the 2 and 5 in a test.
        add (*sampler->getGainChain(), { "Velocity", "AHDSR", "LFO" });
        add (*sampler->getPitchChain(), { "PitchWheel", "LFO", "KeyNumber" });
        add (sampler->getEffectChain(), { "PolyphonicFilter" });
        add (dynamic_cast<ModulatorChain&> (*sampler->getChildProcessor (ModulatorSampler::CrossFadeModulation)), { "Velocity", "MidiController" });
        sampler->getEffectChain().setBypassed (true, juce::dontSendNotification);
        modules[4]->setBypassed (true, juce::dontSendNotification);

        instance.setNonRealtime (true);         // the disk is never late
        instance.prepareForPlayback (48000.0, blockSize);
    }

    void add (Chain& chain, std::initializer_list<const char*> types)
    {
        for (const auto* type : types)
        {
            modules.push_back (&addModule (chain, type, type));
        }
    }

    void changeSomething (juce::Random& random)
    {
        // These are drawn whatever case follows. The voice takes a random number only if one is
        // active, and which one it is depends on how many there are, so two instances do the same
        // for a seed only while their active voices agree.
        const auto value = random.nextFloat();
        auto* module = modules[(size_t) random.nextInt ((int) modules.size())];
        auto sample = getMap().getData().getChild (random.nextInt (numSamples));
        auto& voices = sampler->getActiveVoices();
        auto* voice = voices.isEmpty() ? nullptr : voices.begin()[random.nextInt (voices.size())];

        switch (random.nextInt (22))
        {
            case 0:     midi.addEvent (juce::MidiMessage::pitchWheel (1, random.nextInt (16384)), random.nextInt (8)); break;
            // By the MIDI standard these are the modulation wheel, the sustain and sostenuto
            // pedals, all sound off and all notes off. Repeated entries make the wheel and the
            // sustain pedal more likely.
            case 1:     midi.addEvent (juce::MidiMessage::controllerEvent (1, std::array { 1, 1, 1, 64, 64, 66, 120, 123 }[(size_t) random.nextInt (8)], random.nextInt (128)), 0); break;
            case 2:     module->setBypassed (! module->isBypassed(), juce::dontSendNotification); break;
            case 3:     module->setAttribute (random.nextInt (module->getNumParameters()), value, juce::dontSendNotification); break;
            case 4:     sampler->getEffectChain().setBypassed (value < 0.5f, juce::dontSendNotification); break;
            case 5:     sampler->setAttribute (ModulatorSampler::CrossfadeGroups, value < 0.3f ? 1.0f : 0.0f, juce::dontSendNotification); break;
            case 6:     sampler->setAttribute (ModulatorSynth::VoiceLimit, 2.0f + 20.0f * value, juce::dontSendNotification); break;
            case 7:     sample.setProperty ("Volume", random.nextInt (12) - 12, nullptr); break;
            case 8:     sample.setProperty ("Pan", random.nextInt (201) - 100, nullptr); break;
            case 9:     sample.setProperty ("Pitch", random.nextInt (201) - 100, nullptr); break;
            case 10:    if (voice != nullptr) voice->requestGainFactor (value); break;
            case 11:    if (voice != nullptr) voice->requestPitchFactor (0.5f + value); break;
            case 12:    if (voice != nullptr) voice->kill(); break;
            case 13:    if (voice != nullptr) sampler->handleEvent (OrvaEvent::createVolumeFade (voice->getCurrentEvent().getEventId(), random.nextInt (50), random.nextBool() ? OrvaEvent::silentGain : -random.nextInt (20))); break;
            case 14:    if (voice != nullptr) sampler->handleEvent (OrvaEvent::createPitchFade (voice->getCurrentEvent().getEventId(), random.nextInt (50), random.nextInt (7), 0)); break;
            case 15:    sampler->setAttribute (std::array { ModulatorSynth::Gain, ModulatorSynth::Balance }[(size_t) random.nextInt (2)], value, juce::dontSendNotification); break;
            case 16:    sampler->setAttribute (ModulatorSynth::KillFadeTime, 100.0f * value, juce::dontSendNotification); break;
            case 17:    sampler->setAttribute (ModulatorSampler::OneShot, value < 0.3f ? 1.0f : 0.0f, juce::dontSendNotification); break;
            case 18:    instance.setGlobalPitchFactor (0.5 + value); break;
            case 19:    sample.setProperty ("Normalized", value < 0.5f, nullptr); break;
            case 20:    instance.prepareForPlayback (value < 0.5f ? 44100.0 : 48000.0, blockSize); break;

            default:
                // Only 21 gets here, and a module without an intensity is left as it is.
                if (auto* modulation = dynamic_cast<Modulation*> (module))
                    modulation->setIntensity (value);
        }
    }

    /** Most of the time nothing happens. */
    const juce::AudioBuffer<float>& playAndChange (juce::int64 seed)
    {
        juce::Random random (seed);

        if (random.nextInt (4) == 0)
            changeSomething (random);

        // Notes begin and end on the same 40 keys but begin more often, so that some are held for
        // long and pile up.
        if (random.nextInt (8) == 0)
            midi.addEvent (juce::MidiMessage::noteOn (1, 40 + random.nextInt (40), 0.1f + 0.9f * random.nextFloat()), random.nextInt (8));

        if (random.nextInt (12) == 0)
            midi.addEvent (juce::MidiMessage::noteOff (1, 40 + random.nextInt (40)), random.nextInt (8));

        // About half of the blocks have 8 to 67 frames, the others 8 to 511. Events are placed
        // below 8 so that they lie within the shortest block. The last argument keeps the memory
        // that was allocated for 512 frames.
        audio.setSize (2, 8 + random.nextInt (random.nextBool() ? 60 : blockSize - 8), false, false, true);
        instance.renderBlock (audio, midi);
        // Otherwise the next block would play the same events again.
        midi.clear();
        return audio;
    }

    std::vector<Processor*> modules;
    juce::MidiBuffer midi;
    juce::AudioBuffer<float> audio { 2, blockSize };
};

} // namespace

TEST_CASE ("voices at rest sound like those that look at everything in each block")
{
    const auto seed = randomTestSeed();
    CAPTURE (seed);
    juce::Random random (seed);
    const auto end = juce::Time::getMillisecondCounter() + (juce::uint32) (1000.0 * randomTestSeconds());
    auto loudest = 0.0f;

    while (juce::Time::getMillisecondCounter() < end)
    {
        const auto numChannels = 1 + random.nextInt (2);
        ChangedSampler resting (numChannels), awake (numChannels);

        for (int i = 0; i < 3000; ++i)
        {
            CAPTURE (i);
            // Drawn once for both instances, as a second draw would give them different changes.
            const auto next = random.nextInt64();
            awake.instance.wakeVoices();
            checkSameAudio (resting.playAndChange (next), awake.playAndChange (next), -110.0);
            // Besides being a result, this keeps the random choices of a voice equal in both
            // instances.
            REQUIRE (resting.sampler->countActiveVoices() == awake.sampler->countActiveVoices());
            loudest = juce::jmax (loudest, resting.audio.getMagnitude (0, resting.audio.getNumSamples()));
        }
    }

    // Two silent instances would agree as well, so something must have been heard.
    CHECK (loudest > 0.1f);
}

TEST_CASE ("a voice doesn't rest before it has its new pitch, however short the blocks are")
{
    ChangedSampler resting, awake;

    const auto play = [&] (int numSamples)
    {
        awake.instance.wakeVoices();

        for (auto* sampler : { &resting, &awake })
        {
            sampler->audio.setSize (2, numSamples, false, false, true);
            sampler->instance.renderBlock (sampler->audio, sampler->midi);
            sampler->midi.clear();
        }

        checkSameAudio (resting.audio, awake.audio, -110.0);
    };

    for (auto* sampler : { &resting, &awake })
    {
        // The indices follow the order in which ChangedSampler adds its modules. With the key at
        // full intensity in the pitch, the two held notes depend on a module that is switched off
        // later.
        sampler->modules[2]->setBypassed (true, juce::dontSendNotification);        // the LFO of the gain
        dynamic_cast<Modulation&> (*sampler->modules[5]).setIntensity (1.0f);       // of the key, in the pitch
        sampler->midi.addEvent (juce::MidiMessage::noteOn (1, 40, 1.0f), 0);
        sampler->midi.addEvent (juce::MidiMessage::noteOn (1, 50, 1.0f), 0);
    }

    for (int i = 0; i < 20; ++i)
        play (ChangedSampler::blockSize);

    // Switching the key off changes the pitch of notes that are already held. The 800 frames after
    // it come in blocks of 8, so a voice that rested before it reached the new pitch would keep a
    // wrong one and drift away from its counterpart.
    for (auto* sampler : { &resting, &awake })
        sampler->modules[5]->setBypassed (true, juce::dontSendNotification);

    for (int i = 0; i < 100; ++i)
        play (8);
}

TEST_CASE ("a held note follows what nobody tells its voice")
{
    SamplerInstance test;
    auto& sampler = *test.sampler;
    constexpr auto blockSize = 512;
    juce::AudioBuffer<float> wave (1, 400 * blockSize), audio (2, blockSize);
    // A constant wave shows the gain directly in the magnitude. Its 400 blocks outlast the 70 that
    // are played, so a drop in level can't come from the end of the sample.
    juce::FloatVectorOperations::fill (wave.getWritePointer (0), 0.5f, wave.getNumSamples());
    test.folder.addWave ("Steady.wav", wave);

    juce::ValueTree map ("samplemap");
    map.appendChild (SamplerInstance::makeSample ("Steady.wav"), nullptr);
    sampler.setAttribute (ModulatorSampler::PreloadSize, -1.0f, juce::dontSendNotification);
    sampler.setAttribute (ModulatorSampler::CrossfadeGroups, 1.0f, juce::dontSendNotification);
    sampler.loadEmbeddedValueTree (map);

    auto& fade = dynamic_cast<ModulatorChain&> (*sampler.getChildProcessor (ModulatorSampler::CrossFadeModulation));
    addModule (fade, "Velocity", "Velocity");
    test.instance.prepareForPlayback (44100.0, blockSize);

    juce::MidiBuffer midi;
    midi.addEvent (juce::MidiMessage::noteOn (1, 60, 1.0f), 0);
    midi.addEvent (juce::MidiMessage::noteOn (1, 61, 1.0f), 0);

    // The events go with the first block only, since midi is cleared after each. The result is the
    // level of the last block, which leaves the others for a change to settle.
    const auto play = [&] (int numBlocks)
    {
        for (int i = 0; i < numBlocks; ++i, midi.clear())
            test.instance.renderBlock (audio, midi);

        return audio.getMagnitude (0, blockSize);
    };

    // Two notes at 0.5 add up to about 1.
    CHECK (play (50) > 0.9f);

    // Both points lie at 0, so the curve is silent for any input. The table is changed directly
    // and no voice is told, yet the held notes have to become exactly silent.
    auto& table = *sampler.getTable (0);
    table.setGraphPoints ({ Table::GraphPoint { 0.0f, 0.0f }, Table::GraphPoint { 1.0f, 0.0f } });
    table.fillLookUpTable();
    CHECK (play (10) == 0.0f);

    // The groups of a note were chosen when it began, so that their levels stay as well.
    sampler.setAttribute (ModulatorSampler::CrossfadeGroups, 0.0f, juce::dontSendNotification);
    CHECK (play (10) == 0.0f);
}
