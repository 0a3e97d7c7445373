#include "sampler/streaming/StreamingSamplerVoice.h"

namespace orva
{

StreamingSamplerVoice::StreamingSamplerVoice (SampleThreadPool& pool) : loader (pool)
{
}

void StreamingSamplerVoice::prepareToPlay (double outputSampleRate, int maxBlockSize)
{
    setCurrentPlaybackSampleRate (outputSampleRate);
    loader.setMinimumBufferSize (getTempBufferSize (maxBlockSize));
}

void StreamingSamplerVoice::resetVoice()
{
    playing = false;
    voicePosition = step = 0.0;
    gain = 1.0f;
    loader.reset();
    clearCurrentNote();
}

void StreamingSamplerVoice::startNote (int, float, juce::SynthesiserSound* newSound, int)
{
    auto* sound = dynamic_cast<StreamingSamplerSound*> (newSound);

    if (sound == nullptr || sound->getSampleLength() <= 0 || ! sound->getPreloadBuffer().hasSamples())
        return resetVoice();

    const auto numInMemory = sound->getPreloadBuffer().getNumSamples();
    voicePosition = juce::jlimit (0, numInMemory - 1, startOffset);
    step = juce::jmin (maxStep, sound->getSampleRate() / getSampleRate() * step);
    playing = loader.beginNote (*sound, (numInMemory - voicePosition) / (step * getSampleRate()));

    if (! playing)
        resetVoice();
}

//==============================================================================
void StreamingSamplerVoice::renderNextBlock (juce::AudioBuffer<float>& output, int startSample, int numSamples)
{
    render (output.getWritePointer (0, startSample), output.getWritePointer (1, startSample), numSamples);
}

void StreamingSamplerVoice::render (float* left, float* right, int numSamples)
{
    if (! playing)
        return;

    const auto readPosition = voicePosition - (double) loader.getReadBufferPosition();
    const auto readIndex = (int) readPosition;
    const auto fraction = readPosition - readIndex;

    // Two more than the position reached: the second point of the interpolation, and one for rounding in the steps' sum.
    const auto numNeeded = (int) (fraction + samplesThisBlock) + 3;
    const auto source = findSource (readIndex, numNeeded);
    const ReadPositions positions { fraction, step, pitchData };

    if (source.isStereo)
    {
        interpolate (source.left, positions, numSamples, { left, constantGain.left });
        interpolate (source.right, positions, numSamples, { right, constantGain.right });
    }
    else
    {
        interpolate (source.left, positions, numSamples, { left, constantGain.left }, { right, constantGain.right });
    }

    if (source.available < numNeeded)
    {
        const auto numAudible = numSamples * juce::jmax (0, source.available - 3) / numNeeded;
        fadeTo (0.0f, left, right, numAudible);
        juce::FloatVectorOperations::clear (left + numAudible, numSamples - numAudible);
        juce::FloatVectorOperations::clear (right + numAudible, numSamples - numAudible);
        resetVoice();
    }
    else
    {
        fadeTo (getGainAt (readPosition + samplesThisBlock), left, right, numSamples);
        advance (numSamples);
    }
}

/** Towards the end of what has come from the disk the voice gets softer, and louder again when more comes in time: a short block has no
    room for a fade. */
float StreamingSamplerVoice::getGainAt (double positionInReadBuffer) const noexcept
{
    constexpr auto fadeLength = 512.0;
    const auto samplesLeft = loader.getReadBuffer().getNumSamples() - positionInReadBuffer;
    const auto isLate = samplesLeft < fadeLength && ! loader.getSound()->isWholeSampleLoaded() && loader.getNextBuffer() == nullptr;

    return isLate ? (float) juce::jmax (0.0, samplesLeft / fadeLength) : 1.0f;
}

void StreamingSamplerVoice::fadeTo (float newGain, float* left, float* right, int numSamples)
{
    const auto oldGain = std::exchange (gain, newGain);

    if (oldGain == 1.0f && newGain == 1.0f)
        return;

    float* const channels[] { left, right };
    juce::AudioBuffer<float> (channels, 2, numSamples).applyGainRamp (0, numSamples, oldGain, newGain);
}

void StreamingSamplerVoice::advance (int numSamples)
{
    const auto& sound = *loader.getSound();
    voicePosition += samplesThisBlock;

    if (! sound.isLooping() && voicePosition >= sound.getSampleLength())
        resetVoice();
    else if (! sound.isWholeSampleLoaded() && voicePosition - (double) loader.getReadBufferPosition() >= loader.getReadBuffer().getNumSamples())
        loader.swapBuffers (samplesThisBlock / numSamples * getSampleRate());
}

//==============================================================================
StreamingSamplerVoice::Source StreamingSamplerVoice::findSource (int readIndex, int numNeeded)
{
    const auto& buffer = loader.getReadBuffer();
    const auto isStereo = loader.getSound()->isStereo();
    const auto inBuffer = juce::jlimit (0, numNeeded, buffer.getNumSamples() - readIndex);

    if (inBuffer == numNeeded)
    {
        const auto right = isStereo ? buffer.getNumChannels() - 1 : 0;

        if (buffer.isFloatingPoint())
            return { { buffer.getFloatSamples (0, readIndex) }, { buffer.getFloatSamples (right, readIndex) }, isStereo, numNeeded };

        // Most blocks lie within one scaling.
        if (const auto factors = buffer.findFactors (readIndex, numNeeded))
            return { { nullptr, buffer.getFixedSamples (0, readIndex), factors->left }, { nullptr, buffer.getFixedSamples (right, readIndex), factors->right }, isStereo, numNeeded };
    }

    jassert (tempBuffer != nullptr && numNeeded <= tempBuffer->getNumSamples());
    copyToTempBuffer (buffer, readIndex, 0, inBuffer);
    auto available = inBuffer;

    if (const auto* next = inBuffer < numNeeded ? loader.getNextBuffer() : nullptr)
    {
        const auto inNext = juce::jmin (numNeeded - inBuffer, next->getNumSamples());
        copyToTempBuffer (*next, 0, inBuffer, inNext);
        available += inNext;
    }

    tempBuffer->clear (available, numNeeded - available);

    // Past its end, a sample that lies in memory is silent.
    if (loader.getSound()->isWholeSampleLoaded())
        available = numNeeded;

    return { { tempBuffer->getReadPointer (0) }, { tempBuffer->getReadPointer (1) }, isStereo, available };
}

void StreamingSamplerVoice::copyToTempBuffer (const olac::SampleBuffer& source, int sourceStart, int destStart, int numSamples)
{
    if (numSamples <= 0)
        return;

    const auto numChannels = loader.getSound()->isStereo() ? 2 : 1;
    float* dest[] = { tempBuffer->getWritePointer (0, destStart), tempBuffer->getWritePointer (1, destStart) };

    if (! source.isFloatingPoint())
        source.convertToFloatWithNormalisation (dest, numChannels, sourceStart, numSamples);
    else
        for (int channel = 0; channel < numChannels; ++channel)
            juce::FloatVectorOperations::copy (dest[channel], source.getFloatSamples (channel, sourceStart), numSamples);
}

} // namespace orva
