#pragma once

#include "core/effects/RoutableProcessor.h"
#include "dsp/GainRamp.h"

namespace orva
{

/** Adds channels to those of another buffer. One that gets another destination, or none, goes over within milliseconds. Audio thread. */
class ChannelRoutes
{
public:
    /** The next destinations and levels are taken at once. */
    void prepare (double sampleRate) noexcept
    {
        for (auto& channel : channels)
        {
            channel.present = channel.previous = {};
            channel.present.level.prepare (sampleRate);
            channel.previous.level.prepare (sampleRate);
            channel.previous.level.jumpTo (0.0f);
        }
    }

    /** Once for each block and source channel. A destination that the output lacks means none. */
    void add (juce::AudioBuffer<float>& output, int destination, const juce::AudioBuffer<float>& input, int source, float level, int numSamples) noexcept
    {
        auto& [present, previous] = channels[static_cast<size_t> (source)];

        if (present.destination == unknown)
        {
            present.destination = destination;
        }
        else if (present.destination != destination && previous.level.isSilent())
        {
            std::swap (present, previous);
            previous.level.setTarget (0.0f);
            present.destination = destination;
        }

        present.level.setTarget (level);

        for (auto* route : { &present, &previous })
        {
            if (juce::isPositiveAndBelow (route->destination, output.getNumChannels()) && ! route->level.isSilent())
                route->level.addTo (output, route->destination, input, source, numSamples);

            route->level.advance (numSamples);
        }
    }

private:
    static constexpr int unknown = -2;

    struct Route
    {
        GainRamp level;
        int destination = unknown;
    };

    struct Channel { Route present, previous; };

    std::array<Channel, RoutableProcessor::maxChannels> channels;
};

} // namespace orva
