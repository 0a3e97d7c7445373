// The time that the open editor takes. Everything is drawn, but to memory.

#include "benchmarks/plugin/SampleHome.h"
#include "benchmarks/support/OpenWindow.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"

namespace orva::bench
{

static void openEditor (benchmark::State& state)
{
    const SampleHome home;
    const auto processor = createFrontendProcessor();

    for (auto _ : state)
    {
        const std::unique_ptr<juce::AudioProcessorEditor> editor (processor->createEditor());
        test::OffscreenWindow window (*editor);
        benchmark::DoNotOptimize (window.takePicture (2.0f));
    }

    atMost (state, cpuTime, 0.1);
}
BENCHMARK (openEditor)->Unit (benchmark::kMillisecond);

static void idleEditor (benchmark::State& state)
{
    const SampleHome home;
    const auto processor = createFrontendProcessor();
    const std::unique_ptr<juce::AudioProcessorEditor> editor (processor->createEditor());
    test::OffscreenWindow window (*editor);
    runWindow (state, window, 0.015);
}
BENCHMARK (idleEditor)->Iterations (5)->Unit (benchmark::kMillisecond);

} // namespace orva::bench
