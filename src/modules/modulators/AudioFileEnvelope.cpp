#include "modules/modulators/AudioFileEnvelope.h"
#include "core/controller/MainController.h"
#include "core/modulation/ModulationChainBuffer.h"

namespace orva
{

AudioFileEnvelope::AudioFileEnvelope (MainController* controller, const juce::String& id, Modulation::Mode m)
    : Modulation (m), TimeVariantModulator (controller, id, m), AudioSampleProcessor (static_cast<Processor&> (*this))
{
    parameterNames.addArray ({ "Legato", "SmoothTime", "Mode", "AttackTime", "ReleaseTime", "Gain", "Offset" });
    editorStateIds.addArray ({ "IntensityChainShown", "FrequencyChainShown" });

    modChains.addChain (*this, "Intensity Modulation", m);
    modChains.addChain (*this, "Frequency Modulation", PitchMode);
    modChains.finalise();
    smoother.reset (1.0f);
}

float AudioFileEnvelope::getAttribute (int index) const
{
    return juce::isPositiveAndBelow (index, static_cast<int> (numParameters)) ? values[static_cast<size_t> (index)].get() : -1.0f;
}

void AudioFileEnvelope::setInternalAttribute (int index, float value)
{
    if (! juce::isPositiveAndBelow (index, static_cast<int> (numParameters)))
        return;

    if (index == Legato)
        value = value >= 0.5f ? 1.0f : 0.0f;
    else if (index == Mode || index == RampLength || index == SyncMode)
        value = std::trunc (value);

    values[static_cast<size_t> (index)] = value;
}

juce::ValueTree AudioFileEnvelope::exportAsValueTree() const
{
    auto tree = TimeVariantModulator::exportAsValueTree();
    saveAttributes (tree, savedAttributes);
    saveToValueTree (tree);
    return tree;
}

void AudioFileEnvelope::restoreFromValueTree (const juce::ValueTree& tree)
{
    TimeVariantModulator::restoreFromValueTree (tree);
    AudioSampleProcessor::restoreFromValueTree (tree);
    loadAttributes (tree, savedAttributes);
}

//==============================================================================
void AudioFileEnvelope::sampleRangeChanged()
{
    position = 0.0;
    const auto* data = getAudioData();
    peakLevel = data != nullptr ? data->getMagnitude (getRange().getStart(), getRange().getLength()) : 0.0f;
}

void AudioFileEnvelope::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    TimeVariantModulator::prepareToPlay (newSampleRate, samplesPerBlock);
    smoother.prepare (getControlRate());
}

void AudioFileEnvelope::handleOrvaEvent (const OrvaEvent& event)
{
    modChains.handleEvent (event);
    const auto isLegato = getAttribute (Legato) > 0.5f;

    if (event.isNoteOn())
    {
        if (numHeldKeys++ > 0 && isLegato)
            return;

        position = 0.0;

        for (const auto& record : modChains)
            record->startVoice (0);

        speedFactor = modChains[FrequencyChain].getConstantValue();
    }
    else if (event.isNoteOff())
    {
        const auto othersAreHeld = numHeldKeys > 1;
        numHeldKeys = juce::jmax (0, numHeldKeys - 1);

        if (! (isLegato && othersAreHeld))
            for (const auto& record : modChains)
                record->stopVoice (0);
    }
    else if (event.isAllNotesOff())
    {
        numHeldKeys = 0;
    }
}

/** Synced, the range lasts a number of quarter notes. */
void AudioFileEnvelope::updateSpeed() noexcept
{
    const auto mode = static_cast<int> (getAttribute (SyncMode));
    auto tempoFactor = 1.0;

    if (mode != 1)
    {
        const auto tempo = getMainController()->getHostTempo() > 0.0 ? getMainController()->getHostTempo() : 120.0;
        const auto numQuarters = mode >= 3 && mode <= 6 ? 1 << (mode - 2) : 1;
        const auto samplesPerQuarter = std::floor (getSampleRate() * 60.0 / tempo);

        if (tempo < 1000.0 && samplesPerQuarter > 0.0)
            tempoFactor = getSampleLength() / (numQuarters * samplesPerQuarter);
    }

    speed = speedFactor * tempoFactor * getFileSampleRate() / getSampleRate();
}

//==============================================================================
void AudioFileEnvelope::calculateBlock (int startValue, int numValues)
{
    auto* output = getCalculatedValues() + startValue;
    const juce::ScopedTryLock lock (fileLock);

    if (! lock.isLocked())    // the file is being exchanged
        return juce::FloatVectorOperations::fill (output, lastValue, numValues);

    if (getAudioData() == nullptr || getSampleLength() == 0)
        return juce::FloatVectorOperations::fill (output, lastValue = 1.0f, numValues);

    updateSpeed();
    smoother.setTime (getAttribute (SmoothTime));
    attackCoefficient = getFollowerCoefficient (getAttribute (AttackTime));
    releaseCoefficient = getFollowerCoefficient (getAttribute (ReleaseTime));
    const auto gain = getAttribute (Gain), offset = getAttribute (Offset);

    for (int i = 0; i < numValues; ++i)
        output[i] = lastValue = juce::jlimit (0.0f, 1.0f, (smoother.next (shapeLevel (readLevel())) + offset) * gain);

    if (--blocksUntilDisplay <= 0)
    {
        blocksUntilDisplay = 5;
        displayInputValue = static_cast<float> (position / getSampleLength());
    }
}

/** The next value's level, 1 at the loudest point of the range. */
float AudioFileEnvelope::readLevel() noexcept
{
    position = std::fmod (position + speed, static_cast<double> (getSampleLength()));
    const auto sample = getAudioData()->getSample (0, getRange().getStart() + static_cast<int> (position));
    return peakLevel > 0.0f ? std::abs (sample) / peakLevel : 0.0f;
}

float AudioFileEnvelope::getFollowerCoefficient (float milliseconds) const noexcept
{
    return milliseconds > 0.0f ? static_cast<float> (std::exp (-4.605170185988091 / (getControlRate() * milliseconds * 0.001))) : 0.0f;
}

float AudioFileEnvelope::shapeLevel (float level) noexcept
{
    switch (static_cast<int> (getAttribute (Mode)))
    {
        case Raw:
            return level;

        case Peaks:
        {
            const auto length = juce::jmax (1, static_cast<int> (getAttribute (RampLength)));
            windowPeak = juce::jmax (windowPeak, level);

            if (++windowCount >= length)
            {
                ramp.rampTo (windowPeak, length);
                windowPeak = 0.0f;
                windowCount = 0;
            }

            return ramp.next();
        }

        case Follower:
            return followerLevel = level + (followerLevel - level) * (followerLevel < level ? attackCoefficient : releaseCoefficient);

        default:
            return 1.0f;
    }
}

} // namespace orva
