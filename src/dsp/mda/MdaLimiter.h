/*
 * Keeps the settings of a stereo limiter beside the factors derived from them and the gains that
 * follow the sound. The constructor derives the factors once, so the zeros below are never used
 * for processing.
 */
#pragma once

#include <array>
#include "dsp/mda/MdaEffect.h"

namespace orva
{

/** Turns down what is above a threshold, at once or gently. */
class mdaLimiter : public MdaEffect
{
public:
    // These are indices into values and into the lists of names and labels, so all must keep the
    // same order.
    enum Parameters
    {
        Threshold = 0,
        Output,
        Release,
        Attack,
        Knee,           // soft above 0.5
        numParameters
    };

    mdaLimiter();

    void process (const float* const* inputs, float* const* outputs, int numSamples) override;
    void processReplacing (const float* const* inputs, float* const* outputs, int numSamples) override;

    void setParameter (int index, float value) override;
    float getParameter (int index) const override               { return juce::isPositiveAndBelow (index, numParameters) ? values[static_cast<size_t> (index)] : 0.0f; }

    juce::String getParameterName (int index) const override;
    juce::String getParameterLabel (int index) const override;
    juce::String getParameterDisplay (int index) const override;
    int getNumParameters() const override                       { return numParameters; }
    juce::String getEffectName() const override                 { return "Limiter"; }
    void reset() override;

private:
    float followLevel (float sum) noexcept;

    std::array<float, numParameters> values { 0.6f, 0.6f, 0.5f, 0.15f, 0.4f };
    // softThreshold multiplies the loudness, hardThreshold is compared with it. attack and release
    // are shares per sample.
    float softThreshold = 0.0f, hardThreshold = 0.0f, trim = 0.0f, attack = 0.0f, release = 0.0f;
    // 1 leaves the level alone. Both keep moving, whichever knee is chosen.
    float softGain = 1.0f, hardGain = 1.0f;
    bool isSoft = false;
    float softness = 0.0f;      // follows the switch
};

} // namespace orva
