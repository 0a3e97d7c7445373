#include <doctest/doctest.h>
#include "core/modulation/ModulatorChain.h"
#include "modules/modulators/SimpleEnvelope.h"
#include "tests/sampler/SamplerInstance.h"

using namespace orva;
using namespace orva::test;

namespace
{

constexpr int length = 50000, loopStart = 20000, loopEnd = 33000;
constexpr double outputRate = 48000.0, sourceRate = 44100.0;

struct Case
{
    int note;
    int preloadSize;
    bool isLooping, isMonolith;
};

double getStep (int note)
{
    return juce::jmin (16.0, std::exp2 ((note - 60) / 12.0) * sourceRate / outputRate);     // nothing plays faster
}

/** The note as it follows from the recording alone: read at its speed, with straight lines between the samples. */
juce::AudioBuffer<float> computeNote (const juce::AudioBuffer<float>& wave, const Case& c, int numSamples)
{
    juce::AudioBuffer<float> result (2, numSamples);
    const auto step = getStep (c.note);

    const auto at = [&] (juce::int64 position)
    {
        if (c.isLooping && position >= loopEnd)
            position = loopStart + (position - loopStart) % (loopEnd - loopStart);

        return position < length ? (double) wave.getSample (0, (int) position) : 0.0;
    };

    for (int i = 0; i < numSamples; ++i)
    {
        const auto position = i * step;
        const auto before = (juce::int64) position;
        const auto value = at (before) + (position - (double) before) * (at (before + 1) - at (before));
        result.setSample (0, i, (float) value);
        result.setSample (1, i, (float) value);
    }

    return result;
}

juce::AudioBuffer<float> playNote (SamplerInstance& f, int note, int numSamples)
{
    juce::AudioBuffer<float> recording (2, numSamples);
    juce::MidiBuffer midi;
    midi.addEvent (juce::MidiMessage::noteOn (1, note, 1.0f), 0);

    for (int start = 0; start < numSamples; midi.clear())
    {
        const auto size = juce::jmin (500, numSamples - start);
        juce::AudioBuffer<float> block (recording.getArrayOfWritePointers(), 2, start, size);
        f.instance.renderBlock (block, midi);
        start += size;
    }

    return recording;
}

} // namespace

TEST_CASE ("a note that is held past the end of its sample sounds as the recording says")
{
    const auto wave = olac::test::makeSignal (1, length);

    for (const auto& c : { Case { 60, 8192, false, false }, { 67, 0, false, true }, { 31, 2048, false, false }, { 120, 20000, false, true },
                           { 60, -1, false, true }, { 72, 8192, true, true }, { 53, 28000, true, false } })
    {
        CAPTURE (c.note);
        SamplerInstance f;
        f.folder.addWave ("a.wav", wave);
        f.folder.addMonolith ("Map.ch1", wave);

        auto sample = SamplerInstance::makeSample ("a.wav", { { "MonolithOffset", 0 }, { "MonolithLength", length }, { "SampleRate", sourceRate },
                                                              { "LoopStart", loopStart }, { "LoopEnd", loopEnd }, { "LoopEnabled", c.isLooping } });
        f.sampler->setAttribute (ModulatorSampler::PreloadSize, (float) c.preloadSize, juce::dontSendNotification);
        f.sampler->loadEmbeddedValueTree ({ "samplemap", { { "ID", "Map" }, { "SaveMode", c.isMonolith ? 2 : 0 }, { "MicPositions", ";" } }, { sample } });

        f.sampler->getGainChain()->getHandler()->getProcessor (0)->setAttribute (SimpleEnvelope::Attack, 0.0f, juce::dontSendNotification);

        for (ModulatorSynth* synth : { static_cast<ModulatorSynth*> (f.sampler), static_cast<ModulatorSynth*> (f.instance.getMainSynthChain()) })
            synth->setAttribute (ModulatorSynth::Gain, 1.0f, juce::dontSendNotification);

        f.instance.setNonRealtime (true);      // the disk is never late
        f.instance.prepareForPlayback (outputRate, 512);

        const auto numSamples = c.isLooping ? 3 * length : (int) (1.2 * length / getStep (c.note));
        checkSameAudio (playNote (f, c.note, numSamples), computeNote (wave, c, numSamples), -84.0);
    }
}

TEST_CASE ("a note that sounds when the host starts anew with larger blocks ends at once, and the next one has its pitch")
{
    const auto wave = olac::test::makeSignal (1, length);
    SamplerInstance f;
    f.folder.addWave ("a.wav", wave);
    f.sampler->setAttribute (ModulatorSampler::BufferSize, 0.0f, juce::dontSendNotification);
    f.sampler->loadEmbeddedValueTree ({ "samplemap", { { "ID", "Map" } }, { SamplerInstance::makeSample ("a.wav") } });
    f.sampler->getGainChain()->getHandler()->getProcessor (0)->setAttribute (SimpleEnvelope::Attack, 0.0f, juce::dontSendNotification);
    f.instance.setNonRealtime (true);
    f.instance.prepareForPlayback (44100.0, 64);

    juce::AudioBuffer<float> audio (2, 64), larger (2, 1024);
    juce::MidiBuffer midi;
    midi.addEvent (juce::MidiMessage::noteOn (1, 60, 1.0f), 0);

    for (int i = 0; i < 200; ++i, midi.clear())
        f.instance.renderBlock (audio, midi);

    REQUIRE (audio.getMagnitude (0, 64) > 0.01f);

    f.instance.prepareForPlayback (88200.0, 1024);
    f.instance.renderBlock (larger, midi);
    CHECK (larger.getMagnitude (0, 1024) == 0.0f);

    midi.addEvent (juce::MidiMessage::noteOn (1, 72, 1.0f), 0);     // an octave up at twice the rate
    f.instance.renderBlock (larger, midi);

    const auto gain = larger.getSample (0, 500) / wave.getSample (0, 500);
    juce::AudioBuffer<float> expected (2, 1024);

    for (int channel = 0; channel < 2; ++channel)
        expected.copyFrom (channel, 0, wave.getReadPointer (0), 1024, gain);

    checkSameAudio (larger, expected, -60.0);
}
