#include <cstdlib>
#include "benchmarks/support/Limits.h"
#include "core/pools/FrontendHandler.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"

namespace orva::bench
{

/** What a host waits for when it loads the plug-in, with the samples installed. */
static void createInstance (benchmark::State& state)
{
    const auto home = juce::File::createTempFile ("home");
    home.createDirectory();
    setenv ("HOME", home.getFullPathName().toRawUTF8(), 1);
    FrontendHandler::writeSampleFolderLink (juce::File (ORVA_SAMPLES));

    for (auto _ : state)
        createFrontendProcessor()->prepareToPlay (48000.0, 512);

    atMost (state, cpuTime, 0.3);
    home.deleteRecursively();
}
BENCHMARK (createInstance)->Unit (benchmark::kMillisecond);

} // namespace orva::bench
