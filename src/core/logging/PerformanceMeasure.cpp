#include "core/controller/MainController.h"
#include "core/controller/RootChain.h"
#include "core/logging/DebugLogger.h"

namespace orva
{

namespace
{
using debuglog::Location;

/** The share of a block's duration that one call may take. A place that isn't listed warns always. */
float getBudget (Location location)
{
    switch (location)
    {
        case Location::MainRenderCallback:                  return 0.7f;
        case Location::SynthChainRendering:                 return 0.5f;
        case Location::SynthRendering:                      return 0.15f;
        case Location::TimerCallback:                       return 0.04f;
        case Location::SynthVoiceRendering:                 return 0.2f;
        case Location::MultiMicSampleRendering:             return 0.1f;
        case Location::SampleRendering:                     return 0.1f;
        case Location::MasterEffectRendering:               return 0.3f;
        case Location::ConvolutionRendering:                return 0.1f;
        case Location::VoiceEffectRendering:                return 0.1f;
        case Location::ScriptFXRendering:                   return 0.15f;
        case Location::ModulatorChainVoiceRendering:        return 0.05f;
        case Location::ModulatorChainTimeVariantRendering:  return 0.04f;
        case Location::NoteOnCallback:                      return 0.05f;
        case Location::ScriptMidiEventCallback:             return 0.04f;
        case Location::SampleStart:                         return 0.02f;
        default:                                            return 0.0f;
    }
}

float getBudgetMultiplier (int warningLevel)
{
    return warningLevel == 0 ? 3.0f : (warningLevel == 1 ? 2.0f : 1.0f);
}

/** Collected over all instances of the process; an addition that two of them make at once may get lost. */
struct MeasureStatistics
{
    struct Place
    {
        std::atomic<double> milliseconds { 0.0 };
        std::atomic<uint32_t> count { 0 };

        double addAndGetAverage (double elapsed) noexcept
        {
            milliseconds = milliseconds + elapsed;
            return milliseconds / ++count;
        }
    };

    std::array<Place, (size_t) Location::numLocations> places;

    /** A slow place makes those around it slow too, so no other warns until it has been entered again. */
    std::atomic<Location> lastWarned { Location::Empty };
};

MeasureStatistics measureStatistics;
} // namespace

DebugLogger::ScopedPerformanceWarning::ScopedPerformanceWarning (Location l, Processor* p) noexcept : processor (p), location (l)
{
    auto& target = p->getController()->getDebugLogger();

    if (! target.recording)
        return;

    logger = &target;
    start = juce::Time::getMillisecondCounterHiRes();

    auto released = location;
    measureStatistics.lastWarned.compare_exchange_strong (released, Location::Empty);
}

void DebugLogger::endMeasure (Location location, Processor& processor, double start)
{
    const auto elapsed = juce::Time::getMillisecondCounterHiRes() - start;
    const auto blockTime = processor.getLargestBlockSize() * 1000.0 / processor.getSampleRate();
    const auto average = measureStatistics.places[(size_t) location].addAndGetAverage (elapsed);
    const auto limit = getBudget (location) * getBudgetMultiplier (warningLevel);

    if (! recording || ! (elapsed > blockTime * limit))
        return;

    if (auto none = Location::Empty; ! measureStatistics.lastWarned.compare_exchange_strong (none, location))
        return;

    auto record = makeRecord<debuglog::PerformanceWarning> (&processor, location, {});
    record.voiceAmount = controller.getRootChain() != nullptr ? controller.getRootChain()->countActiveVoices() : 0;
    record.peak = (float) (elapsed * 100.0 / blockTime);
    record.average = (float) (average * 100.0 / blockTime);
    record.limit = limit;
    records->push (std::move (record));
}

} // namespace orva
