#pragma once

#include "base/data/FloatSanitizers.h"
#include "scripting/dsp/core/Allpass.h"
#include "scripting/dsp/core/MidSideEncoder.h"

namespace orva::ScriptingDsp
{

/** "stereo": width, and a wandering phase between the channels that makes even a mono signal wide. */
class StereoWidener : public CoreModule
{
public:
    enum Parameter { Width = 0, PseudoStereoAmount };

    StereoWidener() : CoreModule (names) {}

    void prepareToPlay (double newSampleRate, int samplesPerBlock) override
    {
        sampleRate = newSampleRate;

        for (auto& stage : stages)
            stage.prepareToPlay (sampleRate, samplesPerBlock);
    }

    void reset() noexcept override
    {
        for (auto& stage : stages)
            stage.reset();
    }

    void processBlock (float** data, int numChannels, int numSamples) override
    {
        if (numChannels != 2 || sampleRate <= 0.0)
            return;

        for (int i = 0; i < 2; ++i)
            if (! FloatSanitizers::areFinite (data[i], numSamples))
                std::fill_n (data[i], numSamples, 0.0f);

        time += numSamples / sampleRate;

        for (size_t i = 0; i < stages.size(); ++i)
        {
            stages[i].setParameter (Allpass::DelayLeft, getCoefficient (movements[2 * i]));
            stages[i].setParameter (Allpass::DelayRight, getCoefficient (movements[2 * i + 1]));
            stages[i].processBlock (data, 2, numSamples);
        }

        midSide.processBlock (data, 2, numSamples);
    }

    float getParameter (int index) const override
    {
        return index == Width ? width : index == PseudoStereoAmount ? amount : 0.0f;
    }

    void setParameter (int index, float newValue) override
    {
        if (index == Width)
            midSide.setParameter (0, width = newValue);
        else if (index == PseudoStereoAmount)
            amount = juce::jlimit (0.0f, 1.0f, newValue);
    }

private:
    static constexpr const char* names[] { "Width", "PseudoStereoAmount" };

    /** Where a coefficient lies at full amount, and how fast it moves around there. */
    struct Movement { float centre; double speed; };

    static constexpr Movement movements[] { { 0.4f, 0.84 }, { 0.87f, 0.53 }, { 0.93f, 0.74 }, { 0.83f, 0.33 }, { 0.23f, 0.24 }, { 0.7f, 0.07 } };

    float getCoefficient (const Movement& m) const noexcept
    {
        return amount * (m.centre + 0.013f * static_cast<float> (std::sin (m.speed * time)));
    }

    double sampleRate = 0.0, time = 0.0;
    float width = 0.5f, amount = 0.0f;      // the width acts from the first time that it is set
    std::array<Allpass, 3> stages;
    MidSideEncoder midSide;
};

} // namespace orva::ScriptingDsp
