#include "modules/effects/RouteEffect.h"

namespace orva
{

using Levels = std::array<Relaxed<float>, RoutableProcessor::maxChannels>;

static void measure (const juce::AudioBuffer<float>& buffer, int numRouted, Levels& levels)
{
    for (int i = 0; i < numRouted; ++i)
        levels[static_cast<size_t> (i)] = i < buffer.getNumChannels() ? buffer.getMagnitude (i, 0, buffer.getNumSamples()) : 0.0f;
}

void RouteEffect::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    MasterEffectProcessor::prepareToPlay (newSampleRate, samplesPerBlock);
    routes.prepare (newSampleRate);
}

void RouteEffect::renderMasterBuffer (juce::AudioBuffer<float>& buffer)
{
    auto& matrix = getMatrix();
    const auto numSources = juce::jmin (matrix.getNumSourceChannels(), buffer.getNumChannels());
    const auto numDestinations = juce::jmin (matrix.getNumDestinationChannels(), buffer.getNumChannels());

    if (matrix.meteringEnabled)
        measure (buffer, matrix.getNumSourceChannels(), matrix.sourceLevels);

    // In this order a channel passes on what it has just received.
    for (int i = 0; i < numSources; ++i)
        routes.add (buffer, matrix.getSend (i) < numDestinations ? matrix.getSend (i) : -1, buffer, i, 1.0f, buffer.getNumSamples());

    if (matrix.meteringEnabled)
        measure (buffer, matrix.getNumDestinationChannels(), matrix.destinationLevels);
}

} // namespace orva
