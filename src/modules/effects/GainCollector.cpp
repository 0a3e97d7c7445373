#include "modules/effects/GainCollector.h"

namespace orva
{

const Attribute GainCollector::attributes[]
{
    { Smoothing, "Smoothing", 1.0f, attribute::number<&GainCollector::smoothing> },
    { Mode,      "Mode",      1.0f, attribute::number<&GainCollector::mode> },
    { Attack,    "Attack",    1.0f, attribute::number<&GainCollector::attack> },
    { Release,   "Release",   1.0f, attribute::number<&GainCollector::release> }
};

GainCollector::GainCollector (MainController* controller, const juce::String& id) : MasterEffectProcessor (controller, id)
{
    addAttributes (attributes);
    modChains.finalise();
}

void GainCollector::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    MasterEffectProcessor::prepareToPlay (newSampleRate, samplesPerBlock);
    smoother.prepare (newSampleRate);
}

void GainCollector::processStereo (juce::AudioBuffer<float>& buffer, int startSample, int numSamples)
{
    smoother.setTime (isSmoothing ? juce::jmax (0.0f, smoothing.get()) : 0.0f);
    const auto* samples = buffer.getReadPointer (0, startSample);
    auto peak = 0.0f;

    for (int i = 0; i < numSamples; ++i)
    {
        peak = juce::jmax (peak, juce::jmin (1.0f, std::abs (samples[i])));
        smoother.next (peak);
    }

    currentLevel = smoother.getCurrent();
}

} // namespace orva
