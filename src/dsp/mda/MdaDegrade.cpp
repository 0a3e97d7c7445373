/*
 * Holds samples for a number of frames, rounds, bends and clips them, and smooths the stairs with
 * eight low-pass stages. setParameter derives all factors from the stored values, and
 * processReplacing only reads them. The hold counter is common to both channels, so their steps
 * fall on the same frame, and it carries on from block to block.
 */
#include "dsp/mda/MdaDegrade.h"
#include "dsp/RateFactor.h"

namespace orva
{

mdaDegrade::mdaDegrade()
{
    // Stores a value that is already there, just to derive the factors from the defaults.
    setParameter (Output, values[Output]);
}

void mdaDegrade::setParameter (int index, float value)
{
    if (juce::isPositiveAndBelow (index, numParameters))
        values[static_cast<size_t> (index)] = juce::jlimit (0.0f, 1.0f, value);

    const auto tenTo = [] (float exponent) { return std::pow (10.0f, exponent); };

    // The middle gives exp (0) = 1, every sample. 0.6 gives exp (1.8), cut to 6, and either end
    // gives 8103.
    holdPeriod = static_cast<int> (std::exp (std::abs (values[Rate] - 0.5f) * 18.0f));

    if (holdPeriod > 1 && sampleRate > 0.0)
        holdPeriod = juce::jmax (1, juce::roundToInt (holdPeriod * getRateFactor (sampleRate)));

    isSumming = values[Rate] > 0.5f;
    clip = tenTo (1.5f * values[Headroom] - 1.5f);

    // Quant 0.5 gives 1 << 8 = 256 levels; the range is 4 to 16384.
    const auto levels = static_cast<float> (1 << (static_cast<int> (12.0f * values[Quant]) + 2));
    step = 0.5f / levels;
    // Dividing by the period turns the sum of a step into its average. The minus sign inverts the
    // signal.
    inputGain = isSumming ? -levels / static_cast<float> (holdPeriod) : -levels;

    const auto bend = 0.3f * (values[NonLin] - 0.5f);
    // Above the middle both halves of the wave are bent alike; below it only the negative half is,
    // which makes the curve lopsided.
    positiveExponent = bend > 0.0f ? tenTo (-bend) : 1.0f;
    negativeExponent = tenTo (-std::abs (bend));

    outputGain = tenTo (2.0f * values[Output] - 1.0f);
    updateFilter();
}

void mdaDegrade::setSampleRate (double newRate)
{
    MdaEffect::setSampleRate (newRate);
    updateFilter();
}

/** Eight equal one-pole low-passes, which together let half of the level through at the cutoff.

    Each then has its own at 2.3 times that frequency. Its pole is the solution of |H|^2 = 1 / 1.002 at a tenth of the cutoff, where no stage is bent
    by the sample rate yet: p^2 - 2 h / 0.004 p + 1 = 0. */
void mdaDegrade::updateFilter()
{
    if (sampleRate <= 0.0)
        return;

    // In Hz, from 200 to 20,000
    const auto cutOff = std::pow (10.0, 2.0 * values[PostFilt] + 2.30104);
    const auto h = 2.0 - 1.996002 * std::cos (0.647 * cutOff / sampleRate);
    // The two solutions multiply to 1, so this takes the smaller one, which keeps the stages
    // stable. At low cutoffs the difference under the root is almost nothing, and rounding could
    // make it negative.
    const auto newPole = (std::sqrt (juce::jmax (0.0, h * h - 0.00001598338)) - h) / -0.003997922;

    pole = static_cast<float> (newPole);
    // Half of the gain for eight stages, as a factor: processReplacing applies it before the first
    // and the fifth, so that a constant level passes unchanged.
    stageGain = static_cast<float> (std::pow (1.0 - newPole, 4.0));
}

void mdaDegrade::reset()
{
    channels = {};
    holdCounter = 1;
}

/** A step of the stair, bent and clipped. */
float mdaDegrade::crush (float sum) const noexcept
{
    // With 256 levels an input of 1 becomes -256 / 512 = -0.5. Truncation goes towards zero, so
    // quiet input falls silent.
    const auto x = std::trunc (sum * inputGain) * step;
    return x > 0.0f ? juce::jmin (std::pow (x, positiveExponent), clip) : -juce::jmin (std::pow (-x, negativeExponent), clip);
}

void mdaDegrade::processReplacing (const float* const* inputs, float* const* outputs, int numSamples)
{
    for (int i = 0; i < numSamples; ++i, ++holdCounter)
    {
        // Not a test for equality, as a new setting may make the period shorter than what has been
        // counted already.
        const auto isNewStep = holdCounter >= holdPeriod;

        for (size_t c = 0; c < 2; ++c)
        {
            auto& channel = channels[c];
            // Without summing, only the last sample before the step counts.
            channel.sum = isSumming ? channel.sum + inputs[c][i] : inputs[c][i];

            if (isNewStep)
            {
                channel.held = crush (channel.sum);
                channel.sum = 0.0f;
            }

            auto x = outputGain * stageGain * channel.held;

            for (size_t s = 0; s < channel.stages.size(); ++s)
                x = channel.stages[s] = channel.stages[s] * pole + (s == 4 ? stageGain * x : x);

            outputs[c][i] = x;
        }

        if (isNewStep)
            holdCounter = 0;
    }

    // The sum goes on: a block may end in the middle of a step.
    for (auto& channel : channels)
    {
        // Whatever isn't finite would circulate in the recursion for good. The last stage shows it
        // for all eight, since each feeds the next in the same frame.
        if (! std::isfinite (channel.stages[7] + channel.sum))
            channel = {};
    }
}

//==============================================================================
juce::String mdaDegrade::getParameterName (int index) const
{
    // In the order of Parameters. An index beyond the list gives an empty string.
    return juce::StringArray { "Headroom", "Quant", "Rate", "PostFilt", "Non-Lin", "Output" }[index];
}

juce::String mdaDegrade::getParameterLabel (int index) const
{
    return juce::StringArray { "dB", "bits", "Hz", "Hz", "Odd<>Eve", "" }[index];
}

juce::String mdaDegrade::getParameterDisplay (int index) const
{
    const auto value = getParameter (index);

    switch (index)
    {
        case Headroom:  return juce::String (static_cast<int> ((1.0f - value) * -30.0f));
        case Quant:     return juce::String (static_cast<int> (12.0f * value + 4.0f));
        case Rate:      return juce::String (static_cast<int> (sampleRate / holdPeriod));
        case PostFilt:  return juce::String (static_cast<int> (std::pow (10.0f, 2.0f * value + 2.30104f)));
        case NonLin:    return juce::String (static_cast<int> (std::abs (value - 0.5f) * 200.0f));
        case Output:    return juce::String (static_cast<int> (40.0f * value - 20.0f));
        default:        return {};
    }
}

} // namespace orva
