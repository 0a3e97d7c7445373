#pragma once

#include "dsp/filters/FilterShape.h"

namespace orva
{

/** A phaser without modulation: six all-pass stages, added to the input. q sets the feedback. */
struct PhaseAllpassSubType
{
    static juce::Identifier getStaticId() { static const juce::Identifier id ("allpass"); return id; }

    static constexpr FilterSubMode modes[] { { "All Pass", FilterShape::flat } };

    struct State
    {
        float stages[6] {}, last = 0.0f;
    };

    void update (const FilterSettings& settings) noexcept
    {
        const auto delay = settings.frequency / (settings.sampleRate * 0.5);

        coefficient = static_cast<float> ((1.0 - delay) / (1.0 + delay));
        feedback = static_cast<float> (std::min (0.99, (settings.q - 0.3) * 0.99 / 9.6)); // from 1 on it would grow for ever
    }

    float process (State& s, float x) const noexcept
    {
        auto value = x + feedback * s.last;

        for (auto& stage : s.stages)
        {
            const auto out = stage - coefficient * value;
            stage = value + coefficient * out;
            value = out;
        }

        s.last = value;
        return x + value;
    }

    float coefficient = 0.0f, feedback = 0.0f;
};

} // namespace orva
