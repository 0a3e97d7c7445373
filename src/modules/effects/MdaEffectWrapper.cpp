#include "modules/effects/MdaEffectWrapper.h"

namespace orva
{

MdaEffectWrapper::MdaEffectWrapper (MainController* controller, const juce::String& id, std::unique_ptr<MdaEffect> e)
    : MasterEffectProcessor (controller, id), effect (std::move (e))
{
    for (int i = 0; i < effect->getNumParameters(); ++i)
        parameters[static_cast<size_t> (i)].value = effect->getParameter (i);
}

void MdaEffectWrapper::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    MasterEffectProcessor::prepareToPlay (newSampleRate, samplesPerBlock);
    effect->setSampleRate (newSampleRate);
    endRest();
    effect->reset();
}

void MdaEffectWrapper::endRest()
{
    auto isNew = false;

    for (int i = 0; i < effect->getNumParameters(); ++i)
    {
        auto& parameter = parameters[static_cast<size_t> (i)];
        isNew = isNew || parameter.ramp.getCurrent() != parameter.value;
        parameter.ramp.jumpTo (parameter.value);
        effect->setParameter (i, parameter.value);
    }

    if (isNew)
        effect->reset();
}

void MdaEffectWrapper::runEffect (float* const* channels, int numSamples)
{
    constexpr auto stepLength = 8;
    auto isGliding = false;

    for (auto& parameter : parameters)
    {
        parameter.ramp.follow (parameter.value, static_cast<int> (0.03 * getSampleRate()));

        isGliding = isGliding || parameter.ramp.isRamping();
    }

    for (int start = 0; start < numSamples;)
    {
        const auto length = isGliding ? juce::jmin (stepLength, numSamples - start) : numSamples;

        for (int i = 0; isGliding && i < effect->getNumParameters(); ++i)
            if (auto& ramp = parameters[static_cast<size_t> (i)].ramp; ramp.isRamping())
                effect->setParameter (i, ramp.advance (length));

        float* const samples[] { channels[0] + start, channels[1] + start };
        effect->processReplacing (samples, samples, length);
        start += length;
    }
}

void MdaEffectWrapper::processStereo (juce::AudioBuffer<float>& buffer, int startSample, int numSamples)
{
    const auto getPeak = [&] (int channel) { return juce::FloatVectorOperations::findMaximum (buffer.getReadPointer (channel, startSample), numSamples); };
    float* const channels[] { buffer.getWritePointer (0, startSample), buffer.getWritePointer (1, startSample) };

    displayLevels[0] = getPeak (0);
    displayLevels[2] = getPeak (1);
    runEffect (channels, numSamples);
}

} // namespace orva
