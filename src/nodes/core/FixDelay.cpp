#include "nodes/core/FixDelay.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/core/CoreNodes.h"

namespace scriptnode::core
{

void fix_delay::createParameters (ParameterList& list)
{
    list.add ({ "DelayTime", rangeWithCentre (0.0, 1000.0, 0.1, 100.0), 100.0, [this] (double v) { setDelayTime (v); } });
    list.add ({ "FadeTime", { 0.0, 1024.0, 1.0 }, 512.0, [this] (double v) { setFadeTime (v); } });
}

void fix_delay::setDelayTime (double milliseconds)
{
    delayTime = milliseconds * 0.001;

    for (auto& line : lines)
        line->setDelayTimeSeconds (delayTime);
}

void fix_delay::setFadeTime (double samples)
{
    fadeTime = static_cast<int> (juce::jlimit (0.0, 65536.0, samples));

    for (auto& line : lines)
        line->setFadeTimeSamples (fadeTime);
}

void fix_delay::prepare (const PrepareSpecs& specs)
{
    if (lines.size() != static_cast<size_t> (specs.numChannels))
    {
        lines.clear();
        std::generate_n (std::back_inserter (lines), specs.numChannels, [] { return std::make_unique<Line>(); });
    }

    for (auto& line : lines)
    {
        line->clear();
        line->prepareToPlay (specs.sampleRate);
        line->setFadeTimeSamples (fadeTime);
        line->setDelayTimeSeconds (delayTime);
    }
}

void fix_delay::reset() noexcept
{
    for (auto& line : lines)
        line->clear();
}

void fix_delay::process (ProcessData& block) noexcept
{
    const auto size = block.size, numChannels = juce::jmin (static_cast<int> (lines.size()), block.numChannels);

    for (int i = 0; i < numChannels; ++i)
        lines[static_cast<size_t> (i)]->processBlock (block.data[i], size);
}

NodeForms getFixDelay()    { return makeForms<fix_delay>(); }

} // namespace scriptnode::core
