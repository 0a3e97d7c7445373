/*
 * Advances an angle by a smoothed step per sample and adds its sine, scaled by a smoothed
 * amplitude and the alias guard, to the first channel. With two channels the second becomes a copy
 * of the first, so its own input is lost. Frequency and sample rate meet in getStep(), whose
 * result is the target that the step glides to.
 */
#pragma once

#include "dsp/AliasGuard.h"
#include "scripting/dsp/core/CoreModule.h"

namespace orva::ScriptingDsp
{

/** "sine": adds a sine wave. */
class SineGenerator : public CoreModule
{
public:
    enum Parameter { ResetPhase = 0, Frequency, Phase, Amplitude, GlideTime };

    SineGenerator() : CoreModule (names) {}

    void prepareToPlay (double newSampleRate, int) override
    {
        sampleRate = newSampleRate;
        amplitude.reset (sampleRate, 0.02f);
        // The target has to be set before the reset, which jumps to it; the other way round the
        // tone could glide to its pitch at the start.
        step.setTargetValue (getStep());
        step.reset (sampleRate, glideTime);
    }

    void reset() noexcept override
    {
        angle = 0.0;
        aliasGuard.reset();
    }

    void processBlock (float** data, int numChannels, int numSamples) override
    {
        if (numChannels < 1)
            return;

        for (int i = 0; i < numSamples; ++i)
        {
            constexpr auto period = juce::MathConstants<double>::twoPi;
            const auto move = step.getNextValue();
            // move / period is the frequency in cycles per sample, about 0.005 for 220 Hz at 44.1
            // kHz. The phase is added only here, so changing it leaves the running angle alone.
            data[0][i] += amplitude.getNextValue() * aliasGuard.next (AliasGuard::getLevel (move / period)) * static_cast<float> (std::sin (angle + phase));
            angle = std::fmod (angle + move, period);
        }

        if (numChannels == 2)
            std::copy_n (data[0], numSamples, data[1]);
    }

    float getParameter (int) const override         { return -1.0f; }

    void setParameter (int index, float newValue) override
    {
        switch (index)
        {
            // Setting this index is the trigger; the value does not matter.
            case ResetPhase:    angle = 0.0; break;
            case Frequency:     frequency = newValue; step.setTargetValue (getStep()); break;
            case Phase:         phase = newValue; break;
            case Amplitude:     amplitude.setTargetValue (newValue); break;
            case GlideTime:     setGlideTime (newValue); break;
            default:            break;
        }
    }

private:
    static constexpr const char* names[] { "ResetPhase", "Frequency", "Phase", "Amplitude", "GlideTime" };

    // Radians per sample: 220 Hz at 44.1 kHz give about 0.0313. Before prepareToPlay the rate is
    // unknown and the step is 0; the stored frequency is applied there.
    double getStep() const noexcept                 { return sampleRate > 0.0 ? frequency / sampleRate * juce::MathConstants<double>::twoPi : 0.0; }

    void setGlideTime (float seconds)
    {
        glideTime = juce::jlimit (0.0f, 1000.0f, seconds);

        // This also ends a glide in progress, as the reset jumps to its target. With a time of 0
        // new frequencies apply at once.
        if (sampleRate > 0.0)
            step.reset (sampleRate, glideTime);
    }

    double sampleRate = 0.0, angle = 0.0;
    float frequency = 220.0f, phase = 0.0f, glideTime = 0.0f;
    juce::SmoothedValue<float> amplitude { 1.0f };
    juce::SmoothedValue<double> step;
    AliasGuard aliasGuard;
};

} // namespace orva::ScriptingDsp
