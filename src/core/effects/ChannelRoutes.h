#pragma once

#include "core/effects/RoutableProcessor.h"
#include "core/modulation/LinearRamp.h"

namespace orva
{

/** Adds channels to those of another buffer. One that gets another destination, or none, goes over within milliseconds. Audio thread. */
class ChannelRoutes
{
public:
    /** The next destinations and levels are taken at once. */
    void prepare (double sampleRate) noexcept
    {
        channels.fill (Channel());
        rampLength = juce::roundToInt (sampleRate * 0.02);
    }

    /** Once for each block and source channel. A destination that the output lacks means none. */
    void add (juce::AudioBuffer<float>& output, int destination, const juce::AudioBuffer<float>& input, int source, float level, int numSamples) noexcept
    {
        auto& [present, previous] = channels[static_cast<size_t> (source)];

        if (present.destination == unknown)
        {
            present = { LinearRamp<float> (level), destination };
        }
        else if (present.destination != destination && previous.isSilent())
        {
            std::swap (present, previous);
            previous.level.rampTo (0.0f, rampLength);
            present.destination = destination;
        }

        present.level.follow (level, rampLength);

        for (auto* route : { &present, &previous })
            if (juce::isPositiveAndBelow (route->destination, output.getNumChannels()) && ! route->isSilent())
                route->addTo (output, input.getReadPointer (source), numSamples);
            else
                route->level.advance (numSamples);
    }

private:
    static constexpr int unknown = -2;

    struct Route
    {
        bool isSilent() const noexcept      { return level.getCurrent() == 0.0f && ! level.isRamping(); }

        void addTo (juce::AudioBuffer<float>& output, const float* input, int numSamples) noexcept
        {
            int i = 0;

            for (; i < numSamples && level.isRamping(); ++i)
                output.addSample (destination, i, level.next() * input[i]);

            output.addFrom (destination, i, input + i, numSamples - i, level.getCurrent());
        }

        LinearRamp<float> level;
        int destination = unknown;
    };

    struct Channel { Route present, previous; };

    int rampLength = 0;
    std::array<Channel, RoutableProcessor::maxChannels> channels;
};

} // namespace orva
