#include "modules/effects/SaturatorEffect.h"
#include "core/factory/ModuleFactories.h"
#include "dsp/shapers/InternalSaturator.h"

namespace orva
{

const Attribute SaturatorEffect::attributes[]
{
    { Saturation, "Saturation", 0.0f,   attribute::number<&SaturatorEffect::saturation> },
    { WetAmount,  "WetAmount",  100.0f, attribute::number<&SaturatorEffect::wet> },
    { PreGain,    "PreGain",    0.0f,   attribute::decibels<&SaturatorEffect::preGain> },
    { PostGain,   "PostGain",   0.0f,   attribute::decibels<&SaturatorEffect::postGain> }
};

SaturatorEffect::SaturatorEffect (MainController* controller, const juce::String& id) : MasterEffectProcessor (controller, id)
{
    addAttributes (attributes, 0.0f);
    editorStateIds.add ("SaturationChainShown");

    modChains.addChain (*this, "Saturation Modulation");
    modChains.finalise();
    modChains.getChain (0)->setFactoryType (std::make_unique<TimeVariantModulatorFactoryType> (Modulation::GainMode, this));
}

void SaturatorEffect::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    MasterEffectProcessor::prepareToPlay (newSampleRate, samplesPerBlock);
    endRest();
}

void SaturatorEffect::endRest()
{
    lastCurve = getCurve();
}

//==============================================================================
static constexpr float smallestGain = 0.00001f;
static constexpr double glideSeconds = 0.03;

/** Gains glide in decibels, so that one that rises while the other falls leaves the loudness as it is. */
SaturatorEffect::Curve SaturatorEffect::getNextCurve (int numSamples) const noexcept
{
    const auto part = (float) juce::jmin (1.0, numSamples / (glideSeconds * getSampleRate()));
    const auto target = getCurve();

    // From a value that is no number there is no way.
    const auto glide = [part] (float from, float to) { return std::abs (to - from) < 0.0001f || ! std::isfinite (from) ? to : from + part * (to - from); };
    const auto glideGain = [part] (float from, float to)
    {
        if (! std::isfinite (from))
            return to;

        const auto ratio = juce::jmax (smallestGain, to) / juce::jmax (smallestGain, from);
        return std::abs (ratio - 1.0f) < 0.001f ? to : juce::jmax (smallestGain, from) * std::pow (ratio, part);
    };

    return { glide (lastCurve.saturation, target.saturation), glide (lastCurve.wet, target.wet),
             glideGain (lastCurve.preGain, target.preGain), glideGain (lastCurve.postGain, target.postGain) };
}

void SaturatorEffect::processStereo (juce::AudioBuffer<float>& buffer, int startSample, int numSamples)
{
    const auto from = std::exchange (lastCurve, getNextCurve (numSamples));
    const auto to = lastCurve;
    const auto& chain = modChains[0];
    const auto* modulation = chain.getCurrentValues();
    const auto isMoving = modulation != nullptr || std::tie (from.saturation, from.wet, from.preGain, from.postGain) != std::tie (to.saturation, to.wet, to.preGain, to.postGain);

    const auto fixedHardness = InternalSaturator::getHardness (to.saturation * chain.getConstantValue());
    float* const channels[] { buffer.getWritePointer (0, startSample), buffer.getWritePointer (1, startSample) };

    if (! isMoving)
    {
        for (auto* samples : channels)
            for (int i = 0; i < numSamples; ++i)
                samples[i] = InternalSaturator::saturate (samples[i] * to.preGain, fixedHardness) * to.postGain * to.wet + samples[i] * (1.0f - to.wet);

        return;
    }

    const auto getStep = [numSamples] (float a, float b) { return std::pow (juce::jmax (smallestGain, b) / juce::jmax (smallestGain, a), 1.0f / (float) numSamples); };
    const auto preStep = getStep (from.preGain, to.preGain), postStep = getStep (from.postGain, to.postGain);
    auto preGain = from.preGain, postGain = from.postGain;

    for (int i = 0; i < numSamples; ++i)
    {
        const auto position = static_cast<float> (i + 1) / static_cast<float> (numSamples);
        const auto between = [position] (float a, float b) { return a + position * (b - a); };

        const auto factor = modulation != nullptr ? modulation[startSample + i] : chain.getConstantValue();
        const auto hardness = InternalSaturator::getHardness (between (from.saturation, to.saturation) * factor);
        const auto wet = between (from.wet, to.wet);
        preGain *= preStep;
        postGain *= postStep;

        for (auto* samples : channels)
            samples[i] = InternalSaturator::saturate (samples[i] * preGain, hardness) * postGain * wet + samples[i] * (1.0f - wet);
    }
}

} // namespace orva
