#include "modules/effects/AudioProcessorWrapper.h"

#include "base/checked/CheckedInput.h"

namespace orva
{

AudioProcessorWrapper::AudioProcessorWrapper (MainController* controller, const juce::String& id) : MasterEffectProcessor (controller, id)
{
    modChains.addChain (*this, "Wet Amount");
    modChains.finalise();
}

AudioProcessorWrapper::~AudioProcessorWrapper()
{
    setHostedProcessor (nullptr, "unused");
}

void AudioProcessorWrapper::setHostedProcessor (std::unique_ptr<juce::AudioProcessor> newProcessor, const juce::String& name)
{
    if (newProcessor != nullptr && getSampleRate() > 0.0)
        prepareProcessor (*newProcessor);

    if (processor != nullptr)
        for (const auto& content : std::exchange (contents, {}))
            if (content != nullptr)
                content->hostedProcessorDeleted();

    const juce::ScopedLock lock (processorLock);
    std::swap (processor, newProcessor);
    processorId = name;
}

void AudioProcessorWrapper::prepareProcessor (juce::AudioProcessor& p) const
{
    p.setPlayConfigDetails (2, 2, getSampleRate(), getLargestBlockSize());
    p.prepareToPlay (getSampleRate(), getLargestBlockSize());
}

//==============================================================================
juce::AudioProcessorParameter* AudioProcessorWrapper::getParameter (int index) const
{
    return processor != nullptr ? processor->getParameters()[index] : nullptr;
}

float AudioProcessorWrapper::getAttribute (int index) const
{
    const juce::ScopedLock lock (processorLock);
    const auto* parameter = getParameter (index);
    return parameter != nullptr ? parameter->getValue() : 0.0f;
}

float AudioProcessorWrapper::getDefaultValue (int index) const
{
    const juce::ScopedLock lock (processorLock);
    const auto* parameter = getParameter (index);
    return parameter != nullptr ? parameter->getDefaultValue() : 0.0f;
}

void AudioProcessorWrapper::setInternalAttribute (int index, float value)
{
    const juce::ScopedLock lock (processorLock);

    if (auto* parameter = getParameter (index); parameter != nullptr && std::isfinite (value))
        parameter->setValue (juce::jlimit (0.0f, 1.0f, value));
}

juce::ValueTree AudioProcessorWrapper::exportAsValueTree() const
{
    auto tree = MasterEffectProcessor::exportAsValueTree();
    const juce::ScopedLock lock (processorLock);
    tree.setProperty ("AudioProcessorId", processorId, nullptr);

    if (processor != nullptr)
    {
        juce::MemoryBlock state;
        processor->getStateInformation (state);
        tree.setProperty ("AudioProcessorData", state.toBase64Encoding(), nullptr);
    }

    return tree;
}

void AudioProcessorWrapper::restoreFromValueTree (const juce::ValueTree& tree)
{
    MasterEffectProcessor::restoreFromValueTree (tree);
    const juce::ScopedLock lock (processorLock);
    processorId = tree.getProperty ("AudioProcessorId", "unused").toString();

    if (juce::MemoryBlock state; processor != nullptr && checked::decodeBase64 (tree["AudioProcessorData"].toString(), state) && ! state.isEmpty())
        processor->setStateInformation (state.getData(), static_cast<int> (state.getSize()));
}

//==============================================================================
void AudioProcessorWrapper::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    MasterEffectProcessor::prepareToPlay (newSampleRate, samplesPerBlock);
    wetBuffer.setSize (2, juce::jmax (samplesPerBlock, wetBuffer.getNumSamples()));
    modulation.reset();

    const juce::ScopedLock lock (processorLock);

    if (processor != nullptr)
        prepareProcessor (*processor);
}

void AudioProcessorWrapper::clearTail()
{
    const juce::ScopedTryLock lock (processorLock);

    if (lock.isLocked() && processor != nullptr)
        processor->reset();
}

void AudioProcessorWrapper::processStereo (juce::AudioBuffer<float>& buffer, int startSample, int numSamples)
{
    const juce::ScopedTryLock lock (processorLock);

    if (! lock.isLocked() || processor == nullptr)
        return;

    float* const dry[] { buffer.getWritePointer (0, startSample), buffer.getWritePointer (1, startSample) };
    juce::AudioBuffer<float> wet (wetBuffer.getArrayOfWritePointers(), 2, numSamples);

    for (int c = 0; c < 2; ++c)
        wet.copyFrom (c, 0, dry[c], numSamples);

    noMidi.clear();
    processor->processBlock (wet, noMidi);
    modulation.startBlock (modChains[WetChain], numSamples, static_cast<int> (0.03 * getSampleRate()));

    for (int i = 0; i < numSamples; ++i)
    {
        const auto amount = modulation.getNext (i);

        for (int c = 0; c < 2; ++c)
            dry[c][i] = wet.getSample (c, i) * amount + dry[c][i] * (1.0f - amount);
    }
}

} // namespace orva
