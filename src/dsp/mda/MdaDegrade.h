#pragma once

#include <array>
#include "dsp/mda/MdaEffect.h"

namespace orva
{

/** Fewer bits, a lower sample rate, a bent curve, and a low-pass behind them. */
class mdaDegrade : public MdaEffect
{
public:
    enum Parameters
    {
        Headroom = 0,
        Quant,
        Rate,           // 0.5 is the full rate; above it, what is skipped is summed up
        PostFilt,
        NonLin,
        Output,
        numParameters
    };

    mdaDegrade();

    /** Does nothing. */
    void process (const float* const*, float* const*, int) override    {}
    void processReplacing (const float* const* inputs, float* const* outputs, int numSamples) override;

    void setParameter (int index, float value) override;
    float getParameter (int index) const override               { return juce::isPositiveAndBelow (index, numParameters) ? values[static_cast<size_t> (index)] : 0.0f; }

    juce::String getParameterName (int index) const override;
    juce::String getParameterLabel (int index) const override;
    juce::String getParameterDisplay (int index) const override;
    int getNumParameters() const override                       { return numParameters; }
    juce::String getEffectName() const override                 { return "Degrade"; }
    void reset() override;

    /** The low-pass depends on it. */
    void setSampleRate (double newRate) override;

private:
    struct Channel
    {
        float sum = 0.0f, held = 0.0f;
        std::array<float, 8> stages {};
    };

    void updateFilter();
    float crush (float sum) const noexcept;

    std::array<float, numParameters> values { 0.8f, 0.5f, 0.5f, 0.9f, 0.58f, 0.5f };

    int holdPeriod = 1, holdCounter = 1;
    bool isSumming = false;
    float clip = 1.0f, step = 0.0f, inputGain = 0.0f, outputGain = 1.0f, positiveExponent = 1.0f, negativeExponent = 1.0f;
    float pole = 0.0f, stageGain = 1.0f;
    std::array<Channel, 2> channels;
};

} // namespace orva
