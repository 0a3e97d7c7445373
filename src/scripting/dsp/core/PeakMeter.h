/*
 * Measures each block and leaves the audio as it is. Two meters, one for peaks and one for the
 * root mean square, each keep a level per channel that falls by a factor per block. processBlock
 * feeds the enabled meters, and getParameter reads their levels. The decay is worked out from the
 * prepared block length, so the fall keeps its speed when that length changes, as long as blocks
 * arrive at that length.
 */
#pragma once

#include <array>
#include "scripting/dsp/core/CoreModule.h"

namespace orva::ScriptingDsp
{

/** "peak_meter": levels that rise at once and fall slowly. Scripts read them as parameters. */
class PeakMeter : public CoreModule
{
public:
    enum Parameter
    {
        EnablePeak = 0,
        EnableRMS,
        StereoMode,
        PeakDecayFactor,
        RMSDecayFactor,
        PeakLevelLeft,
        PeakLevelRight,
        RMSLevelLeft,
        RMSLevelRight
    };

    PeakMeter() : CoreModule (names) {}

    void prepareToPlay (double sampleRate, int samplesPerBlock) override
    {
        // Invalid values leave the last block length in force.
        if (samplesPerBlock > 0 && sampleRate > 0.0)
            blockSeconds = samplesPerBlock / sampleRate;

        updateDecay();
    }

    void reset() noexcept override
    {
        peak.levels = rms.levels = {};
    }

    void processBlock (float** data, int numChannels, int numSamples) override
    {
        // With StereoMode off, a stereo signal is measured on its first channel only.
        const auto numMeasured = numChannels == 2 && ! stereo ? 1 : getNumUsed (numChannels);

        for (int i = 0; i < numMeasured; ++i)
        {
            const auto range = juce::FloatVectorOperations::findMinAndMax (data[i], numSamples);

            // The lowest or the highest sample may be the loudest: -0.8 and 0.5 give 0.8.
            if (peak.enabled)
                peak.follow (i, juce::jmax (std::abs (range.getStart()), std::abs (range.getEnd())));

            if (rms.enabled)
                rms.follow (i, getRootMeanSquare (data[i], numSamples));
        }
    }

    float getParameter (int index) const override
    {
        switch (index)
        {
            case EnablePeak:        return fromBool (peak.enabled);
            case EnableRMS:         return fromBool (rms.enabled);
            case StereoMode:        return fromBool (stereo);
            // The factor as it was set, not the decay per block that is derived from it.
            case PeakDecayFactor:   return peak.factor;
            case RMSDecayFactor:    return rms.factor;
            case PeakLevelLeft:     return peak.levels[0];
            case PeakLevelRight:    return peak.levels[1];
            case RMSLevelLeft:      return rms.levels[0];
            case RMSLevelRight:     return rms.levels[1];
            default:                return 0.0f;
        }
    }

    void setParameter (int index, float newValue) override
    {
        switch (index)
        {
            case EnablePeak:        peak.enable (newValue > 0.5f); break;
            case EnableRMS:         rms.enable (newValue > 0.5f); break;
            case StereoMode:        stereo = newValue > 0.5f; break;
            case PeakDecayFactor:   peak.factor = newValue; updateDecay(); break;
            case RMSDecayFactor:    rms.factor = newValue; updateDecay(); break;
            // The level indices end here too: scripts can read them but not set them.
            default:                break;
        }
    }

private:
    static constexpr const char* names[] { "EnablePeak", "EnableRMS", "StereoMode", "PeakDecayFactor", "RMSDecayFactor",
                                           "PeakLevelLeft", "PeakLevelRight", "RMSLevelLeft", "RMSLevelRight" };

    struct Meter
    {
        void enable (bool shouldBeEnabled) noexcept
        {
            enabled = shouldBeEnabled;
            // Old levels are dropped on each call, even if the state does not change, so a meter
            // that is switched on starts from zero.
            levels = {};
        }

        void follow (int channel, float level) noexcept
        {
            auto& shown = levels[static_cast<size_t> (channel)];
            // A level of 0.2 after 1.0 with a decay of 0.3 shows 0.3, then 0.2. A louder block is
            // shown at once.
            shown = juce::jmax (level, shown * decay);
        }

        bool enabled;
        float factor;
        // Zero until the first valid prepareToPlay; the levels then simply follow each block.
        float decay = 0.0f;     // for each block
        std::array<float, 2> levels {};
    };

    /** The factors count for 512 samples at 44.1 kHz. */
    void updateDecay()
    {
        // The exponent is the block length in units of 512 samples at 44.1 kHz. A factor of 0.3
        // stays 0.3 for such a block, becomes 0.09 for 1024 samples and about 0.55 for 256. The
        // limit keeps levels from growing and pow from getting a negative base; a factor of 1
        // holds them.
        for (auto* meter : { &peak, &rms })
            if (blockSeconds > 0.0)
                meter->decay = static_cast<float> (std::pow (juce::jlimit (0.0f, 1.0f, meter->factor), blockSeconds * 44100.0 / 512.0));
    }

    static float getRootMeanSquare (const float* samples, int numSamples) noexcept
    {
        // Summed in double, so that small squares are not lost in a long block. An empty block
        // counts as silence.
        double sum = 0.0;

        for (int i = 0; i < numSamples; ++i)
            sum += samples[i] * samples[i];

        return numSamples > 0 ? static_cast<float> (std::sqrt (sum / numSamples)) : 0.0f;
    }

    double blockSeconds = 0.0;
    bool stereo = true;
    // Initialised in member order: enabled, then factor. A new member before these two would shift
    // the values.
    Meter peak { true, 0.3f }, rms { false, 0.5f };
};

} // namespace orva::ScriptingDsp
