/*
 * Measures what a script adds to the call of a DSP object. Each iteration times a thousand rounds
 * of an effect whose script only passes its channels to an "ms_encoder", then a thousand direct
 * calls of another such object. The difference between the best mean times is reported as "longer"
 * and limited to half a microsecond per call.
 */
#include "benchmarks/support/Limits.h"
#include "scripting/dsp/DspInstance.h"
#include "scripting/dsp/LibraryLoader.h"
#include "scripting/processors/JavascriptMasterEffect.h"
#include "tests/support/HeadlessInstance.h"

using namespace orva;
using namespace orva::bench;

namespace
{

/** A scripted effect that only calls one DSP object, beside the same object called from here. */
void scriptedEffect (benchmark::State& state)
{
    constexpr int blockSize = 512, numRounds = 1000;

    test::HeadlessInstance instance;
    JavascriptMasterEffect effect (&instance, "Effect");
    effect.prepareToPlay (48000.0, blockSize);
    effect.getSnippet (0)->setText ("const var width = Libraries.load (\"core\").createModule (\"ms_encoder\"); width.prepareToPlay (48000, 512);");
    effect.getSnippet (2)->setText ("function processBlock(channels) { width.processBlock (channels); }");
    effect.compileScript();

    // The var holds the reference that keeps the object alive; direct merely refers to it.
    const juce::var module = new DspInstance (&effect, "ms_encoder", OrvaCoreDspFactory().createModuleObject ("ms_encoder"));
    auto& direct = dynamic_cast<DspInstance&> (*module.getObject());
    direct.prepareToPlay (48000.0, blockSize);

    const juce::Array<juce::var> buffers { new VariantBuffer (blockSize), new VariantBuffer (blockSize) };
    const juce::var channels (buffers);
    juce::AudioBuffer<float> audio (2, blockSize);
    audio.clear();

    // Gives the mean time of one call in seconds. Many rounds are timed together, since a single
    // one would be short against the clock's own cost.
    const auto measure = [] (auto&& function)
    {
        const auto start = juce::Time::getHighResolutionTicks();

        for (int i = 0; i < numRounds; ++i)
            function();

        return juce::Time::highResolutionTicksToSeconds (juce::Time::getHighResolutionTicks() - start) / numRounds;
    };

    const KillStateHandler::ScopedAudioThread audioThread (instance.getKillStateHandler());
    auto scripted = 1.0, called = 1.0;

    for (auto _ : state)
    {
        // The minimum over all iterations drops those that something else slowed down.
        scripted = std::min (scripted, measure ([&] { effect.processStereo (audio, 0, blockSize); }));
        called = std::min (called, measure ([&] { direct.processBlock (channels); }));
    }

    if (effect.hasError())
        state.SkipWithError ("The script has an error");

    state.counters["longer"] = scripted - called;
    atMost (state, "longer", 0.5e-6);
}

BENCHMARK (scriptedEffect);

} // namespace
