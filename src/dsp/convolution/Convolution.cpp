#include "dsp/convolution/Convolution.h"

namespace orva
{

/** Short partitions for the first part of an impulse cost less latency, long ones for the rest less time. This is where both cost the same. */
static int getTailBlockSize (int headBlockSize, int impulseLength)
{
    const auto best = juce::nextPowerOfTwo (static_cast<int> (std::sqrt (0.25 * headBlockSize * impulseLength)));
    return juce::jlimit (headBlockSize, juce::jmax (headBlockSize, 8192), best);
}

void Convolution::setImpulse (const juce::AudioBuffer<float>& impulse, const Settings& settings)
{
    // Hosts that announce long blocks may send short ones, each of which costs a whole partition. Very short partitions are too many.
    const auto headSize = juce::nextPowerOfTwo (juce::jlimit (16, 256, settings.blockSize));
    auto built = std::make_unique<Convolvers>();
    const auto length = impulse.getNumChannels() > 0 ? impulse.getNumSamples() : 0;

    for (int c = 0; c < settings.numChannels && length > 0; ++c)
    {
        auto convolver = std::make_unique<MultithreadedConvolver> (settings.fftType);
        convolver->init (static_cast<size_t> (headSize), static_cast<size_t> (getTailBlockSize (headSize, length)),
                         impulse.getReadPointer (c % impulse.getNumChannels()), static_cast<size_t> (length));
        convolver->setUseBackgroundThread (settings.useBackgroundThread);
        built->push_back (std::move (convolver));
    }

    const juce::ScopedLock oneWriter (writerLock);
    const juce::SpinLock::ScopedLockType lock (exchangeLock);
    std::swap (other, built);
    isOtherNew = true;
}

bool Convolution::freePreviousImpulse()
{
    const juce::ScopedLock oneWriter (writerLock);
    std::unique_ptr<Convolvers> previous;
    const juce::SpinLock::ScopedLockType lock (exchangeLock);

    if (isOtherNew)
        return false;

    std::swap (previous, other);
    return true;
}

void Convolution::setUseBackgroundThread (bool shouldUse)
{
    const juce::ScopedLock oneWriter (writerLock);
    Convolvers* present[2];

    {
        const juce::SpinLock::ScopedLockType lock (exchangeLock);
        present[0] = current.get();
        present[1] = other.get();
    }

    // They may change places meanwhile, but only writers free them.
    for (auto* convolvers : present)
        if (convolvers != nullptr)
            for (auto& convolver : *convolvers)
                convolver->setUseBackgroundThread (shouldUse);
}

//==============================================================================
void Convolution::prepare (double sampleRate) noexcept
{
    fade.reset (sampleRate, 0.03);
    inputFade.reset (sampleRate, 0.005);
    reset();
}

void Convolution::reset() noexcept
{
    if (current != nullptr)
        for (auto& convolver : *current)
            convolver->reset();

    // A sound that is cut in its middle would begin with a step.
    inputFade.setCurrentAndTargetValue (0.0f);
    inputFade.setTargetValue (1.0f);
}

void Convolution::skipFades() noexcept
{
    takeNewImpulse();
    reset();
    inputFade.setCurrentAndTargetValue (1.0f);
    fade.setCurrentAndTargetValue (enabled && ! isOtherNew && current != nullptr && ! current->empty() ? 1.0f : 0.0f);
}

void Convolution::takeNewImpulse() noexcept
{
    const juce::SpinLock::ScopedTryLockType lock (exchangeLock);

    if (lock.isLocked() && isOtherNew)
    {
        std::swap (current, other);
        isOtherNew = false;
        previousImpulseEnded();
    }
}

bool Convolution::process (float* const* channels, int numChannels, int numSamples) noexcept
{
    const auto isSilent = [this] { return fade.getTargetValue() == 0.0f && ! fade.isSmoothing(); };

    if (isSilent())
    {
        if (isOtherNew)
            takeNewImpulse();

        if (enabled && ! isOtherNew && current != nullptr && ! current->empty())
        {
            reset();
            fade.setTargetValue (1.0f);
        }
    }
    else
    {
        fade.setTargetValue (enabled && ! isOtherNew ? 1.0f : 0.0f);
    }

    const auto numConvolved = current != nullptr && ! current->empty() ? juce::jmin (static_cast<size_t> (numChannels), current->size())
                                                                       : static_cast<size_t> (numChannels);

    if (isSilent())
    {
        for (size_t c = 0; c < numConvolved; ++c)
            juce::FloatVectorOperations::clear (channels[c], numSamples);

        return false;
    }

    applyFade (inputFade, channels, numConvolved, numSamples);

    for (size_t c = 0; c < numConvolved; ++c)
        (*current)[c]->process (channels[c], channels[c], static_cast<size_t> (numSamples));

    applyFade (fade, channels, numConvolved, numSamples);
    return true;
}

void Convolution::applyFade (juce::SmoothedValue<float>& gain, float* const* channels, size_t numChannels, int numSamples) noexcept
{
    if (! gain.isSmoothing())
        return;

    for (int i = 0; i < numSamples; ++i)
    {
        const auto factor = gain.getNextValue();

        for (size_t c = 0; c < numChannels; ++c)
            channels[c][i] *= factor;
    }
}

} // namespace orva
