#include "sampler/ModulatorSamplerVoice.h"

#include "core/controller/MainController.h"
#include "core/effects/EffectProcessorChain.h"
#include "core/logging/DebugLogger.h"
#include "core/modulation/ModulationChainBuffer.h"
#include "sampler/ModulatorSampler.h"

namespace orva
{

ModulatorSamplerVoice::ModulatorSamplerVoice (ModulatorSampler& owner, int numMicPositions)
    : ModulatorSynthVoice (&owner), sampler (owner)
{
    for (int i = 0; i < numMicPositions; ++i)
    {
        micVoices.push_back (std::make_unique<StreamingSamplerVoice> (owner.getMainController()->getSampleThreadPool()));
        micVoices.back()->setTempBuffer (&owner.getTempBuffer());
    }

    voiceBuffer.setSize (2 * numMicPositions, 0);
}

void ModulatorSamplerVoice::prepareToPlay (double sampleRate, int samplesPerBlock)
{
    ModulatorSynthVoice::prepareToPlay (sampleRate, samplesPerBlock);

    for (auto& voice : micVoices)
        voice->prepareToPlay (sampleRate, samplesPerBlock);
}

//==============================================================================
static float getSoundGain (const ModulatorSamplerSound& sound, size_t channel) noexcept
{
    return sound.getGain() * sound.getBalanceGain (channel == 1);
}

void ModulatorSamplerVoice::startNote (int midiNoteNumber, float velocity, juce::SynthesiserSound* newSound, int pitchWheel)
{
    const DebugLogger::ScopedPerformanceWarning measure (DebugLogger::Location::SampleStart, &sampler);
    ModulatorSynthVoice::startNote (midiNoteNumber, velocity, newSound, pitchWheel);

    currentSound = static_cast<const ModulatorSamplerSound*> (newSound);
    velocityCrossfadeGain = currentSound->getVelocityCrossfadeGain (juce::roundToInt (velocity * 127.0f));
    crossfadesGroup = sampler.isCrossfadingGroups();

    for (size_t i = 0; i < soundGains.size(); ++i)
        soundGains[i].jumpTo (getSoundGain (*currentSound, i));

    sampler.getDisplayValues().currentSound = currentSound;

    const auto note = midiNoteNumber + transposeAmount;
    auto pitchRatio = sampler.getMainController()->getGlobalPitchFactor();

    if (sampler.isUsingPitchTracking())
        pitchRatio *= std::exp2 ((note - currentSound->getRootNote()) / 12.0);

    for (size_t i = 0; i < micVoices.size(); ++i)
    {
        auto* source = currentSound->getStreamingSound ((int) i);

        if (source == nullptr || source->isPurged())
            continue;

        auto& voice = *micVoices[i];
        const auto offset = getStartOffset (*source);
        sampler.getDisplayValues().currentSampleStartPos = (float) offset / (float) juce::jmax (1, source->getStartModulation());

        voice.setStartOffset (offset);
        voice.setStep (pitchRatio);
        voice.startNote (note, velocity, source, -1);

        if (! voice.isPlaying())
            continue;   // its file can't be read: the others keep their speed

        voiceUptime = voice.getVoicePosition();
        uptimeDelta = voice.getStep();
    }
}

int ModulatorSamplerVoice::getStartOffset (const StreamingSamplerSound& source) const noexcept
{
    const auto range = source.getStartModulation();

    return sampleStartModValue >= 0.0f ? (int) ((float) range * juce::jmin (1.0f, sampleStartModValue))
                                       : juce::jmin (range, (int) -sampleStartModValue);
}

//==============================================================================
void ModulatorSamplerVoice::calculateBlock (int startSample, int numSamples)
{
    const auto location = micVoices.size() > 1 ? DebugLogger::Location::MultiMicSampleRendering : DebugLogger::Location::SampleRendering;
    const DebugLogger::ScopedPerformanceWarning measure (location, &sampler);

    auto& logger = sampler.getMainController()->getDebugLogger();

    if (logger.isRecording())
        logger.addFailure (&sampler, location, isAnyMicPlaying() || getEndOfSource() >= 0, 0.0);

    for (size_t i = 0; i < soundGains.size(); ++i)
        soundGains[i].follow (getSoundGain (*currentSound, i), juce::roundToInt (0.02 * getSampleRate()));

    const auto pitch = calculatePitch (startSample, numSamples);
    const auto gain = calculateGain (startSample, numSamples);

    // The effects hear the sample as it is. Without any, it gets its constant gain where it's read.
    gainBehindEffects = sampler.getEffectChain().hasVoiceEffects() ? std::optional (gain.constant) : std::nullopt;
    const auto gainOfSource = gainBehindEffects ? StereoGain {} : gain.constant;

    voiceBuffer.clear (startSample, numSamples);

    for (int i = 0; i < (int) micVoices.size(); ++i)
        renderMicPosition (i, pitch, gainOfSource, startSample, numSamples);

    if (! isAnyMicPlaying() && getEndOfSource() < 0)
        endSource (findEndOfSamples (startSample, numSamples));

    if (logger.isRecording())
        for (int channel = 0; channel < voiceBuffer.getNumChannels(); ++channel)
            logger.checkSampleData (&sampler, location, channel % 2 == 0, voiceBuffer.getReadPointer (channel, startSample), numSamples);

    if (gainBehindEffects)
    {
        applyVoiceEffects (startSample, numSamples);

        for (int channel = 0; channel < voiceBuffer.getNumChannels(); ++channel)
            voiceBuffer.applyGain (channel, startSample, numSamples, channel % 2 == 0 ? gain.constant.left : gain.constant.right);
    }

    for (const auto* gains : gain.modulation)
        if (gains != nullptr)
            for (int channel = 0; channel < voiceBuffer.getNumChannels(); ++channel)
                juce::FloatVectorOperations::multiply (voiceBuffer.getWritePointer (channel, startSample), gains + startSample, numSamples);

    const auto isGliding = glideToSoundGain (startSample, numSamples);
    showPosition();

    if (micVoices.size() == 1 && pitch.steps == nullptr && ! isGliding && sampler.getLastStartedVoice() != this)
        letRest();
}

bool ModulatorSamplerVoice::goOn (juce::AudioBuffer<float>& output, int startSample, int numSamples, float gainOnTop)
{
    auto& source = *micVoices.front();

    if (! gainBehindEffects)
        return source.readOn (output.getWritePointer (0, startSample), output.getWritePointer (1, startSample), numSamples, gainOnTop);

    voiceBuffer.clear (startSample, numSamples);

    if (! source.readOn (voiceBuffer.getWritePointer (0, startSample), voiceBuffer.getWritePointer (1, startSample), numSamples, 1.0f))
        return false;

    applyVoiceEffects (startSample, numSamples);

    for (int i = 0; i < 2; ++i)
    {
        voiceBuffer.applyGain (i, startSample, numSamples, gainOnTop * (i == 0 ? gainBehindEffects->left : gainBehindEffects->right));
        output.addFrom (i, startSample, voiceBuffer, i, startSample, numSamples);
    }

    return true;
}

void ModulatorSamplerVoice::recall (int startSample, int numSamples, float gainOnTop)
{
    if (gainBehindEffects)
        return;     // then they are there

    voiceBuffer.clear (startSample, numSamples);
    micVoices.front()->readAgain (voiceBuffer.getWritePointer (0, startSample), voiceBuffer.getWritePointer (1, startSample), numSamples, gainOnTop);
}

/** Limits the speed to what the buffers are made for. */
ModulatorSamplerVoice::BlockPitch ModulatorSamplerVoice::calculatePitch (int startSample, int numSamples) noexcept
{
    const auto rate = uptimeDelta * currentSound->getPitchFactor();
    auto* modulation = sampler.getPitchRecord().getWritableValues();

    if (modulation == nullptr)
    {
        const auto step = juce::jmin (StreamingSamplerVoice::maxStep, rate);
        return { step, step * numSamples, nullptr };
    }

    double sum = 0.0;

    for (auto* step = modulation + startSample; step < modulation + startSample + numSamples; ++step)
    {
        *step = juce::jmin ((float) StreamingSamplerVoice::maxStep, *step * (float) rate);
        sum += *step;
    }

    return { rate, sum, modulation + startSample };
}

void ModulatorSamplerVoice::renderMicPosition (int index, const BlockPitch& pitch, StereoGain gain, int startSample, int numSamples)
{
    auto& voice = *micVoices[(size_t) index];

    voice.setStep (pitch.step);
    voice.setPitchData (pitch.steps);
    voice.setSamplesThisBlock (pitch.numSourceSamples);
    voice.setGain (gain);
    voice.render (voiceBuffer.getWritePointer (2 * index, startSample), voiceBuffer.getWritePointer (2 * index + 1, startSample), numSamples);

    if (voice.isPlaying())
        voiceUptime = voice.getVoicePosition();
}

ModulatorSamplerVoice::BlockGain ModulatorSamplerVoice::calculateGain (int startSample, int numSamples) const noexcept
{
    const auto& modulation = sampler.getGainRecord();
    const auto crossfade = crossfadesGroup ? sampler.calculateGroupCrossfade (currentSound->getRRGroup(), startSample, numSamples) : ModulatorSampler::GroupCrossfade();
    auto gain = velocityCrossfadeGain * crossfade.constantGain;

    if (modulation.getCurrentValues() == nullptr)
        gain *= modulation.getConstantValue();

    const auto getConstant = [&] (const LinearRamp<float>& soundGain) { return soundGain.isRamping() ? gain : gain * soundGain.getCurrent(); };
    return { { getConstant (soundGains[0]), getConstant (soundGains[1]) }, { modulation.getCurrentValues(), crossfade.gains } };
}

/** False when it is there already: then it is a part of the constant gain. */
bool ModulatorSamplerVoice::glideToSoundGain (int startSample, int numSamples) noexcept
{
    auto isGliding = false;

    for (int i = 0; i < 2; ++i)
    {
        auto& gain = soundGains[(size_t) i];

        if (! gain.isRamping())
            continue;

        const auto before = gain.getCurrent(), after = gain.advance (numSamples);
        isGliding = true;

        for (int channel = i; channel < voiceBuffer.getNumChannels(); channel += 2)
            voiceBuffer.applyGainRamp (channel, startSample, numSamples, before, after);
    }

    return isGliding;
}

void ModulatorSamplerVoice::showPosition() noexcept
{
    if (sampler.getLastStartedVoice() != this)
        return;

    const auto* source = currentSound->getStreamingSound();

    if (source == nullptr || source->getSampleLength() <= 0)
        return;

    auto position = (int) voiceUptime;
    const auto loopStart = source->getLoopStart() - source->getSampleStart();
    const auto loopEnd = source->getLoopEnd() - source->getSampleStart();

    if (source->isLooping() && position > loopEnd)
        position = loopStart + (position - loopStart) % (loopEnd - loopStart);

    sampler.getDisplayValues().currentSamplePos = position / (double) source->getSampleLength();
}

//==============================================================================
bool ModulatorSamplerVoice::isAnyMicPlaying() const noexcept
{
    return std::any_of (micVoices.begin(), micVoices.end(), [] (auto& voice) { return voice->isPlaying(); });
}

/** Behind its end, a sample is silent. */
int ModulatorSamplerVoice::findEndOfSamples (int startSample, int numSamples) const noexcept
{
    auto end = startSample;

    for (int channel = 0; channel < voiceBuffer.getNumChannels(); ++channel)
        for (int i = startSample + numSamples; --i >= end;)
            if (voiceBuffer.getSample (channel, i) != 0.0f)
                end = i + 1;

    return end;
}

void ModulatorSamplerVoice::resetVoice()
{
    if (isSounding())
        sampler.voiceHasEnded (*this, getCurrentlyPlayingNote() + transposeAmount);

    for (auto& voice : micVoices)
        voice->resetVoice();

    ModulatorSynthVoice::resetVoice();
}

//==============================================================================
void ModulatorSamplerVoice::setLoaderBufferSize (int numSamples)
{
    for (auto& voice : micVoices)
        voice->getLoader().setBufferSize (numSamples);
}

void ModulatorSamplerVoice::setStreamingBufferDataType (bool isFloat)
{
    for (auto& voice : micVoices)
        voice->getLoader().setStreamingBufferDataType (isFloat);
}

void ModulatorSamplerVoice::setNonRealtime (bool isNonRealtime) noexcept
{
    for (auto& voice : micVoices)
        voice->getLoader().setNonRealtime (isNonRealtime);
}

float ModulatorSamplerVoice::takeDiskUsage() noexcept
{
    float sum = 0.0f;

    for (auto& voice : micVoices)
        sum += voice->getLoader().takeDiskUsage();

    return sum;
}

} // namespace orva
