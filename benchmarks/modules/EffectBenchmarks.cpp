#include "benchmarks/support/Limits.h"
#include "core/factory/FactoryType.h"
#include "core/modulation/ModulationChainBuffer.h"
#include "modules/Modules.h"
#include "modules/effects/PolyFilterEffect.h"
#include "tests/support/HeadlessInstance.h"

using namespace orva;
using namespace orva::bench;

namespace
{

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

    juce::Random random (1);
    juce::AudioBuffer<float> noise (2, blockSize), audio (2, blockSize);

    for (int i = 0; i < 2 * blockSize; ++i)
        noise.setSample (i % 2, i / 2, random.nextFloat() - 0.5f);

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

void voiceFilterFixed (benchmark::State& state)        { filterVoices (state, false); }
void voiceFilterModulated (benchmark::State& state)    { filterVoices (state, true); }

BENCHMARK (voiceFilterFixed);
BENCHMARK (voiceFilterModulated);
const Comparison movingCutoff ("voiceFilterModulated", "voiceFilterFixed", 2.0);

} // namespace
