/*
 * Computes one gain for both channels from the level of their sum, so that the stereo image stays
 * in place. followLevel advances a soft and a hard gain with every frame and mixes them. process
 * and processReplacing share that state, so a block should go through just one of them.
 * setParameter derives the thresholds and speeds that they use.
 */
#include "dsp/mda/MdaLimiter.h"
#include "dsp/RateFactor.h"

namespace orva
{

mdaLimiter::mdaLimiter()
{
    setParameter (Knee, values[Knee]);
}

void mdaLimiter::setParameter (int index, float value)
{
    if (juce::isPositiveAndBelow (index, numParameters))
        values[static_cast<size_t> (index)] = value;

    const auto tenTo = [] (float exponent) { return std::pow (10.0f, exponent); };
    // Converts a share per sample to the actual rate, keeping the speed in time. At a rate factor
    // of 2, a step of 0.19 becomes 1 - sqrt (0.81) = 0.1.
    const auto inTime = [this] (double step) { return sampleRate > 0.0 ? static_cast<float> (1.0 - std::pow (1.0 - step, 1.0 / getRateFactor (sampleRate))) : 0.0f; };

    isSoft = values[Knee] > 0.5f;
    // A factor for the loudness, not a level: it gets smaller as the threshold rises. At 0.5 it is
    // 1, while the hard threshold is 0.1.
    softThreshold = tenTo (1.0f - 2.0f * values[Threshold]);
    hardThreshold = tenTo (2.0f * values[Threshold] - 2.0f);
    trim = tenTo (2.0f * values[Output] - 1.0f);
    release = inTime (tenTo (-3.0f * values[Release] - 2.0f));
    attack = inTime (tenTo (-2.0f * values[Attack]));
}

void mdaLimiter::reset()
{
    softGain = hardGain = 1.0f;
    // Skips the fade, as nothing sounds that could click.
    softness = isSoft ? 1.0f : 0.0f;
}

/** Returns the gain for the next frame. Both knees follow the level, so that a change from one to the other can fade. */
float mdaLimiter::followLevel (float sum) noexcept
{
    const auto loudness = std::abs (sum);

    // With a factor of 1, a sum of 2 asks for a gain of 1 / 3. There is no corner: even quiet
    // sound is turned down a little.
    const auto wanted = static_cast<float> (1.0 / (1.0 + static_cast<double> (softThreshold) * loudness));
    softGain += (wanted - softGain) * (softGain > wanted ? attack : release);

    // Measured behind the gain, so the hard knee corrects itself. At a threshold of 0.1, an attack
    // of 0.5 and a gain of 1, a sum of 2 has level 1 and takes off 0.45.
    const auto level = 0.5f * hardGain * loudness;

    // A peak far above full scale would turn the polarity, and what isn't finite would stay.
    if (level > hardThreshold)
        hardGain = juce::jmax (0.0f, hardGain - (level - hardThreshold) * attack);
    else
        hardGain += (1.0f - hardGain) * release;

    if (! std::isfinite (softGain + hardGain))
        softGain = hardGain = 1.0f;

    // A complete fade lasts 10 ms, or 441 frames at 44.1 kHz.
    const auto step = sampleRate > 0.0 ? static_cast<float> (100.0 / sampleRate) : 1.0f;
    softness = juce::jlimit (0.0f, 1.0f, softness + (isSoft ? step : -step));
    return hardGain + softness * (softGain - hardGain);
}

void mdaLimiter::process (const float* const* inputs, float* const* outputs, int numSamples)
{
    for (int i = 0; i < numSamples; ++i)
    {
        const auto factor = trim * followLevel (inputs[0][i] + inputs[1][i]);

        for (int c = 0; c < 2; ++c)
            outputs[c][i] += inputs[c][i] * factor;
    }
}

void mdaLimiter::processReplacing (const float* const* inputs, float* const* outputs, int numSamples)
{
    for (int i = 0; i < numSamples; ++i)
    {
        // Both inputs are read before either output is written, so the buffers may be the same.
        const auto factor = trim * followLevel (inputs[0][i] + inputs[1][i]);

        for (int c = 0; c < 2; ++c)
            outputs[c][i] = inputs[c][i] * factor;
    }
}

//==============================================================================
juce::String mdaLimiter::getParameterName (int index) const
{
    return juce::StringArray { "Thresh", "Output", "Release", "Attack", "Knee" }[index];
}

juce::String mdaLimiter::getParameterLabel (int index) const
{
    return juce::StringArray { "dB", "dB", "ms", "ms", "" }[index];
}

juce::String mdaLimiter::getParameterDisplay (int index) const
{
    // The time in which half of the distance is covered, as 301.0301 is 1000 * log10 (2). A
    // release of 0.000316 at 44.1 kHz shows 49.
    const auto getTime = [this] (double factor, float coefficient) { return juce::String (static_cast<int> (factor / (std::log10 (1.0 - coefficient) * sampleRate))); };

    switch (index)
    {
        case Threshold: return juce::String (static_cast<int> (40.0f * values[Threshold] - 40.0f));
        case Output:    return juce::String (static_cast<int> (40.0f * values[Output] - 20.0f));
        case Release:   return getTime (-301.0301, release);
        case Attack:    return getTime (-301030.1, attack);
        case Knee:      return values[Knee] < 0.5f ? "HARD" : "SOFT";
        default:        return {};
    }
}

} // namespace orva
