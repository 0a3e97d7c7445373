/*
 * Measures effects on blocks of 512 samples of stereo noise at 48 kHz. filterVoices() runs the
 * polyphonic filter for 16 voices, with or without an LFO on the cutoff; masterEffect() creates a
 * master effect from its type name; and effectOfJuce() runs JUCE's chorus and phaser, and an echo
 * built on its delay line, for comparison. In these three the setup, with prepareToPlay() or
 * prepare(), comes before the timed loop, and the noise is copied in afresh since the effects work
 * in place.
 */
#include "benchmarks/support/Limits.h"
#include "core/factory/FactoryType.h"
#include "core/factory/ModuleRegistry.h"
#include "core/modulation/ModulationChainBuffer.h"
#include "modules/Modules.h"
#include "modules/effects/CurveEq.h"
#include "modules/effects/PolyFilterEffect.h"
#include "tests/support/HeadlessInstance.h"

#include <juce_dsp/juce_dsp.h>

using namespace orva;
using namespace orva::bench;

namespace
{

juce::AudioBuffer<float> makeNoise (int numSamples)
{
    juce::Random random (1);
    juce::AudioBuffer<float> noise (2, numSamples);

    for (int i = 0; i < 2 * numSamples; ++i)
        noise.setSample (i % 2, i / 2, random.nextFloat() - 0.5f);

    return noise;
}

/** Sixteen voices, each with a low-pass of its own. */
void filterVoices (benchmark::State& state, bool hasMovingCutoff)
{
    constexpr int numVoices = 16, blockSize = 512;

    registerModules();
    test::HeadlessInstance instance;
    PolyFilterEffect filter (&instance, "Filter", numVoices);
    filter.setInternalAttribute (PolyFilterEffect::Frequency, 5000.0f);

    auto& chain = *filter.modChains.getChain (PolyFilterEffect::FrequencyChain);
    const auto addModulator = [&] (const char* type) { chain.getHandler()->add (chain.getFactoryType()->createProcessorByType (type, type), nullptr); };
    // Present in both variants, so that their comparison shows the cost of the LFO and of a cutoff
    // that moves.
    addModulator ("Velocity");

    if (hasMovingCutoff)
        addModulator ("LFO");

    filter.prepareToPlay (48000.0, blockSize);
    const OrvaEvent note (OrvaEvent::Type::NoteOn, 60, 100);
    filter.beginBlock();
    filter.handleEvent (note);

    // The same note starts all 16 voices, which leaves none of them unstarted in the loop.
    for (int i = 0; i < numVoices; ++i)
        filter.startVoice (i, note);

    const auto noise = makeNoise (blockSize);
    auto audio = noise;

    for (auto _ : state)
    {
        filter.beginBlock();
        filter.computeMonoChainValues (0, blockSize);

        for (int i = 0; i < numVoices; ++i)
        {
            // Gives each voice the unfiltered noise; the 16 copies are part of the measured time.
            audio.makeCopyOf (noise, true);
            filter.renderVoiceBlock (i, audio, 0, blockSize);
        }
    }

    // Counts the block once, not per voice, so the result stands for all 16 voices together.
    countAudio (state, blockSize, 48000.0);
}

void masterEffect (benchmark::State& state, const char* type)
{
    constexpr int blockSize = 512;

    // The modules have to be registered before create() can find one by its type name.
    registerModules();
    test::HeadlessInstance instance;
    const auto module = ModuleRegistry::create (type, { &instance, "Effect", 1, Modulation::GainMode });
    // The cast is not checked at run time, so the type has to name a MasterEffectProcessor.
    auto& effect = static_cast<MasterEffectProcessor&> (*module);

    // Gives an equaliser five bands at 100, 200, 400, 800 and 1600; other effects stay as created.
    if (auto* eq = dynamic_cast<CurveEq*> (&effect))
        for (int i = 0; i < 5; ++i)
            eq->addFilterBand (100.0 * (1 << i), 3.0f);

    effect.prepareToPlay (48000.0, blockSize);
    const auto noise = makeNoise (blockSize);
    auto audio = noise;

    for (auto _ : state)
    {
        audio.makeCopyOf (noise, true);
        effect.beginBlock();
        effect.processSubBlock (audio, 0, blockSize);
        effect.renderMasterBuffer (audio);
    }

    countAudio (state, blockSize, 48000.0);
    // A block lasts 512 / 48000 = 10.7 ms, so 200 times real time leaves about 53 microseconds for
    // it.
    atLeast (state, realTime, 200);    // half a percent of a core
}

/** The same sound through JUCE's own effects, to compare. */
template <class Effect>
void effectOfJuce (benchmark::State& state)
{
    constexpr int blockSize = 512;
    Effect effect;
    effect.prepare ({ 48000.0, blockSize, 2 });
    const auto noise = makeNoise (blockSize);
    auto audio = noise;

    for (auto _ : state)
    {
        audio.makeCopyOf (noise, true);
        juce::dsp::AudioBlock<float> block (audio);
        effect.process (juce::dsp::ProcessContextReplacing<float> (block));
    }

    countAudio (state, blockSize, 48000.0);
}

/** The same feedback and mix as in the delay effect. */
struct EchoWithJuce
{
    void prepare (const juce::dsp::ProcessSpec& spec)
    {
        line.prepare (spec);
        // A quarter of a second at 48000 Hz, within the 65536 samples that the line is made for.
        line.setDelay (12000.0f);
    }

    void process (const juce::dsp::ProcessContextReplacing<float>& context)
    {
        auto& block = context.getOutputBlock();

        for (int c = 0; c < 2; ++c)
        {
            auto* samples = block.getChannelPointer (static_cast<size_t> (c));

            for (size_t i = 0; i < block.getNumSamples(); ++i)
            {
                // The echo is read first because it is part of what is written. With a feedback of
                // 0.3, an impulse of 1 returns as 1, 0.3 and 0.09.
                const auto echo = line.popSample (c);
                line.pushSample (c, samples[i] + 0.3f * echo);
                samples[i] = dry * samples[i] + wet * echo;
            }
        }
    }

    juce::dsp::DelayLine<float, juce::dsp::DelayLineInterpolationTypes::None> line { 65536 };
    float dry = 1.0f, wet = 1.0f;
};

void chorusOfJuce (benchmark::State& state)     { effectOfJuce<juce::dsp::Chorus<float>> (state); }
void phaserOfJuce (benchmark::State& state)     { effectOfJuce<juce::dsp::Phaser<float>> (state); }
void delayWithJuce (benchmark::State& state)    { effectOfJuce<EchoWithJuce> (state); }
// Functions of their own give these benchmarks plain names for the comparisons below;
// BENCHMARK_CAPTURE would call this one masterEffect/chorus.
void chorus (benchmark::State& state)           { masterEffect (state, "Chorus"); }
void phaser (benchmark::State& state)           { masterEffect (state, "PhaseFX"); }
void delay (benchmark::State& state)            { masterEffect (state, "Delay"); }

void voiceFilterFixed (benchmark::State& state)        { filterVoices (state, false); }
void voiceFilterModulated (benchmark::State& state)    { filterVoices (state, true); }

BENCHMARK_CAPTURE (masterEffect, gain, "SimpleGain");
BENCHMARK_CAPTURE (masterEffect, equaliserWithFiveBands, "CurveEq");
BENCHMARK_CAPTURE (masterEffect, reverb, "SimpleReverb");
BENCHMARK_CAPTURE (masterEffect, saturator, "Saturator");
BENCHMARK_CAPTURE (masterEffect, shaper, "ShapeFX");
BENCHMARK (chorus);
BENCHMARK (chorusOfJuce);
BENCHMARK (phaser);
BENCHMARK (phaserOfJuce);
BENCHMARK (delay);
BENCHMARK (delayWithJuce);
const Comparison chorusWithJuce ("chorus", "chorusOfJuce", 1.0);
const Comparison phaserWithJuce ("phaser", "phaserOfJuce", 1.0);
const Comparison delayComparison ("delay", "delayWithJuce", 1.0);
BENCHMARK (voiceFilterFixed);
BENCHMARK (voiceFilterModulated);
const Comparison movingCutoff ("voiceFilterModulated", "voiceFilterFixed", 2.0);

} // namespace
