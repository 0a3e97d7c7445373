/*
 * Mixes a stereo signal with a delayed copy of itself whose delay time swings. A changed attribute
 * raises settingsChanged, and the next block lets updateSettings() turn the values into a sweep, a
 * phase step and a feedback target. processStereo() then runs a ring of frames and carries phase,
 * glide and the last taps over to the next block. prepareToPlay() has to come first, because the
 * settings are scaled by the sample rate.
 */
#include "modules/effects/ChorusEffect.h"
#include "dsp/RateFactor.h"

namespace orva
{

const Attribute ChorusEffect::attributes[]
{
    Attribute { Rate,     "Rate",     1.0f, attribute::number<&ChorusEffect::rate> }.described ("Rate", "The rate of the chorus"),
    Attribute { Width,    "Width",    1.0f, attribute::number<&ChorusEffect::width> }.described ("Width", "The stereo width of the chorus"),
    Attribute { Feedback, "Feedback", 1.0f, attribute::number<&ChorusEffect::feedback> }.described ("Feedback", "The feedback amount of the chorus"),
    Attribute { Delay,    "Delay",    1.0f, attribute::number<&ChorusEffect::delay> }.described ("Delay", "The delay amount of the chorus")
};

ChorusEffect::ChorusEffect (MainController* controller, const juce::String& id) : MasterEffectProcessor (controller, id)
{
    addAttributes (attributes, 1.0f);
    modChains.finalise();
}

void ChorusEffect::attributeChanged (int index)
{
    // Raised before settingsChanged, so that a block which sees that flag finds this one set as
    // well.
    if (index == Feedback)
        phaseRestarts = true;

    settingsChanged = true;
}

//==============================================================================
void ChorusEffect::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    MasterEffectProcessor::prepareToPlay (newSampleRate, samplesPerBlock);

    if (newSampleRate <= 0.0)
        return;

    // The limit of 4 keeps the delay at 2000 * 4 = 8000 samples or less, which fits into the 8192
    // frames.
    delayScale = static_cast<float> (juce::jmin (4.0, getRateFactor (newSampleRate)));
    glideFactor = static_cast<float> (std::exp (-1.0 / (0.05 * newSampleRate)));
    phase = 0.0f;
    endRest();
}

void ChorusEffect::endRest()
{
    // Cleared before the values are read: a change that comes in between raises it again for the
    // next block.
    settingsChanged = false;
    updateSettings();
    glide = 0.0f;
    feedbackRamp.jumpTo (feedbackRamp.getTarget());
}

void ChorusEffect::clearTail()
{
    frames.fill ({});
    lastTaps = {};
}

/** The delay glides from where it is to what the settings want. */
void ChorusEffect::updateSettings() noexcept
{
    const auto limit = [] (float value) { return juce::jlimit (0.0f, 1.0f, value); };
    const auto lastDelay = getSwing() + glide;
    const auto depth = longestDelay * delayScale * juce::square (limit (width));

    // With a depth of 500 samples and a delay of 0.4 the sweep is 200 and the base 300, so the
    // time swings between 300 and 500.
    sweep = depth * limit (delay);
    baseDelay = depth - sweep;
    phaseStep = static_cast<float> (std::pow (10.0, 3.0 * limit (rate) - 2.0) * 2.0 / getSampleRate());
    feedbackRamp.rampTo (1.9f * limit (feedback) - 0.95f, static_cast<int> (0.03 * getSampleRate()));

    if (rate < 0.01f)
        phaseStep = 0.0f;

    if (phaseRestarts.exchange (false) || phaseStep == 0.0f)
        phase = 0.0f;

    // The jump that the new settings would cause becomes the glide, which then dies away with a
    // time constant of 50 ms.
    glide = lastDelay - getSwing();
}

void ChorusEffect::processStereo (juce::AudioBuffer<float>& buffer, int startSample, int numSamples)
{
    if (settingsChanged.exchange (false))
        updateSettings();

    constexpr auto wetLevel = 0.47f, dryLevel = 1.0f - wetLevel;
    constexpr auto mask = bufferSize - 1;

    auto* left = buffer.getWritePointer (0, startSample);
    auto* right = buffer.getWritePointer (1, startSample);
    auto taps = lastTaps;

    for (int i = 0; i < numSamples; ++i)
    {
        const auto amount = feedbackRamp.next();
        // Writing runs backwards, so older frames lie at higher indices; the mask turns -1 into
        // 8191.
        writeIndex = (writeIndex - 1) & mask;
        frames[static_cast<size_t> (writeIndex)] = { taps[0] * amount + left[i], taps[1] * amount + right[i] };

        phase += phaseStep;

        // The swing is the same at 1 and -1, so the wrap makes no jump.
        if (phase > 1.0f)
            phase -= 2.0f;

        glide *= glideFactor;
        const auto samples = juce::jmax (0.0f, getSwing() + glide);
        const auto whole = static_cast<int> (samples);
        const auto fraction = samples - static_cast<float> (whole);
        const auto& newer = frames[static_cast<size_t> ((writeIndex + whole) & mask)];
        const auto& older = frames[static_cast<size_t> ((writeIndex + whole + 1) & mask)];

        for (size_t c = 0; c < 2; ++c)
            taps[c] = newer[c] + (older[c] - newer[c]) * fraction;

        left[i] = left[i] * dryLevel - wetLevel * taps[0];
        right[i] = right[i] * dryLevel - wetLevel * taps[1];
    }

    lastTaps = taps;

    if (std::abs (glide) < 0.001f)
        glide = 0.0f;

    if (! std::isfinite (taps[0] + taps[1]))
        clearTail();    // else it would go round for ever
    else if (std::abs (taps[0]) <= 1.0e-10f)
        lastTaps = {};
}

} // namespace orva
