#pragma once

#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::fx
{

/** Turns the phase of the first two channels with one all-pass filter each. */
template <int NV>
class phase_delay_impl : public OrvaDspBase
{
public:
    static constexpr bool isPolyphonic = NV > 1;
    static constexpr bool glidesWhenTurned = true;

    void setFrequency (double hertz);

    void createParameters (ParameterList&) override;

    void prepare (const PrepareSpecs&);
    void reset() noexcept;
    void process (ProcessData&) noexcept;

private:
    struct Voice
    {
        void updateCoefficient (double halfSampleRate) noexcept
        {
            const auto a = static_cast<float> (frequency / halfSampleRate);
            coefficient = (1.0f - a) / (1.0f + a);
        }

        void filter (float* samples, int numSamples, int channel) noexcept;

        double frequency = 400.0;
        float coefficient = 0.0f;
        std::array<float, 2> states {};
    };

    double halfSampleRate = 44100.0;
    VoiceData<Voice, NV> voices;
};

} // namespace scriptnode::fx
