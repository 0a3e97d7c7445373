#include "benchmarks/support/Limits.h"
#include "core/factory/FactoryType.h"
#include "core/factory/ModuleRegistry.h"
#include "core/modulation/ModulationChainBuffer.h"
#include "modules/Modules.h"
#include "modules/effects/CurveEq.h"
#include "modules/effects/PolyFilterEffect.h"
#include "tests/support/HeadlessInstance.h"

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
    addModulator ("Velocity");

    if (hasMovingCutoff)
        addModulator ("LFO");

    filter.prepareToPlay (48000.0, blockSize);
    const OrvaEvent note (OrvaEvent::Type::NoteOn, 60, 100);
    filter.beginBlock();
    filter.handleEvent (note);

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
            audio.makeCopyOf (noise, true);
            filter.renderVoiceBlock (i, audio, 0, blockSize);
        }
    }

    countAudio (state, blockSize, 48000.0);
}

void masterEffect (benchmark::State& state, const char* type)
{
    constexpr int blockSize = 512;

    registerModules();
    test::HeadlessInstance instance;
    const auto module = ModuleRegistry::create (type, { &instance, "Effect", 1, Modulation::GainMode });
    auto& effect = static_cast<MasterEffectProcessor&> (*module);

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
    atLeast (state, realTime, 200);    // half a percent of a core
}

void voiceFilterFixed (benchmark::State& state)        { filterVoices (state, false); }
void voiceFilterModulated (benchmark::State& state)    { filterVoices (state, true); }

BENCHMARK_CAPTURE (masterEffect, gain, "SimpleGain");
BENCHMARK_CAPTURE (masterEffect, equaliserWithFiveBands, "CurveEq");
BENCHMARK_CAPTURE (masterEffect, reverb, "SimpleReverb");
BENCHMARK_CAPTURE (masterEffect, saturator, "Saturator");
BENCHMARK (voiceFilterFixed);
BENCHMARK (voiceFilterModulated);
const Comparison movingCutoff ("voiceFilterModulated", "voiceFilterFixed", 2.0);

} // namespace
