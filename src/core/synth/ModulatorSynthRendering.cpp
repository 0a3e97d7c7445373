#include "core/controller/MainController.h"
#include "core/effects/EffectProcessorChain.h"
#include "core/logging/DebugLogger.h"
#include "core/midi/MidiProcessorChain.h"
#include "core/synth/ModulatorSynth.h"

namespace orva
{

void ModulatorSynth::renderBlock (juce::AudioBuffer<float>& output, const OrvaEventBuffer& incoming)
{
    const DebugLogger::ScopedPerformanceWarning measure (DebugLogger::Location::SynthRendering, this);
    const auto numSamples = output.getNumSamples();
    jassert (numSamples % OrvaEventBuffer::rasterSize == 0 && numSamples <= internalBuffer.getNumSamples());

    beginBlock();
    processEventBuffer (incoming, numSamples);
    renderBetweenEvents (numSamples);

    juce::AudioBuffer<float> block (internalBuffer.getArrayOfWritePointers(), internalBuffer.getNumChannels(), numSamples);
    checkSamples (DebugLogger::Location::SynthRendering, 0, numSamples);
    effectChain->processMasterEffects (block);
    mixInto (output, numSamples);
    updateOutputDisplay (numSamples);
}

void ModulatorSynth::beginBlock()
{
    clearInternalBuffer();
    modChains.beginBlock();
    effectChain->beginBlock();
}

void ModulatorSynth::clearInternalBuffer()
{
    internalBuffer.clear();
}

void ModulatorSynth::renderBetweenEvents (int numSamples)
{
    int position = 0;

    const auto renderUpTo = [&] (int end)
    {
        if (end > position)
        {
            renderSubBlock (position, end - position);
            position = end;
        }
    };

    for (const auto& event : eventBuffer)
    {
        if (event.isIgnored())
            continue;

        renderUpTo (juce::jmin (event.getTimeStamp(), numSamples));
        handleEvent (event);
    }

    renderUpTo (numSamples);
}

void ModulatorSynth::renderSubBlock (int startSample, int numSamples)
{
    prepareSubBlock (startSample, numSamples);
    renderActiveVoices (startSample, numSamples);
    finishSubBlock (startSample, numSamples);
}

void ModulatorSynth::prepareSubBlock (int startSample, int numSamples)
{
    for (auto& record : modChains)
        record->calculateMonophonicValues (startSample, numSamples);

    effectChain->computeVoiceEffectChains (startSample, numSamples);
}

void ModulatorSynth::renderActiveVoices (int startSample, int numSamples)
{
    const DebugLogger::ScopedPerformanceWarning measure (DebugLogger::Location::SynthVoiceRendering, this);
    removeFinishedVoices();

    for (auto* voice : activeVoices)
    {
        calculateVoiceModulation (*voice, startSample, numSamples);
        voice->renderNextBlock (internalBuffer, startSample, numSamples);
    }

    stolenVoices.addTo (internalBuffer, startSample, numSamples);

    removeFinishedVoices();
}

void ModulatorSynth::calculateVoiceModulation (ModulatorSynthVoice& voice, int startSample, int numSamples)
{
    voice.applyRequestedFactors();

    for (auto& record : modChains)
        record->calculateVoiceValues (voice.voiceIndex, startSample, numSamples);

    auto& pitch = getPitchRecord();
    const auto isGliding = voice.pitchFader.isRamping();

    voice.uptimeDelta = voice.startUptimeDelta;

    if (pitch.getCurrentValues() == nullptr)
        voice.uptimeDelta *= pitch.getConstantValue();

    if (! isGliding)
    {
        voice.uptimeDelta *= voice.eventPitchFactor;
        return;
    }

    auto* values = pitch.getCurrentValues() != nullptr ? pitch.getWritableValues()
                                                       : pitch.fillCurrentValues (startSample, numSamples, 1.0f);

    for (int i = startSample; i < startSample + numSamples; ++i)
        values[i] *= static_cast<float> (voice.pitchFader.next());

    voice.eventPitchFactor = voice.pitchFader.getCurrent();
}

void ModulatorSynth::finishSubBlock (int startSample, int numSamples)
{
    if (const auto* monoGain = getGainRecord().expandMonophonicValues (startSample, numSamples))
        for (int i = 0; i < internalBuffer.getNumChannels(); ++i)
            juce::FloatVectorOperations::multiply (internalBuffer.getWritePointer (i, startSample), monoGain + startSample, numSamples);

    checkSamples (DebugLogger::Location::SynthPostVoiceRendering, startSample, numSamples);

    if (! disabledChains[EffectChain])
        effectChain->processSubBlock (internalBuffer, startSample, numSamples);
}

/** Tells a recording debug logger of runaway samples. */
void ModulatorSynth::checkSamples (DebugLogger::Location location, int startSample, int numSamples)
{
    auto& logger = getMainController()->getDebugLogger();

    for (int i = 0; i < internalBuffer.getNumChannels(); ++i)
        logger.checkSampleData (this, location, i % 2 == 0, internalBuffer.getReadPointer (i, startSample), numSamples);
}

//==============================================================================
void ModulatorSynth::mixInto (juce::AudioBuffer<float>& output, int numSamples)
{
    auto& matrix = getMatrix();
    const auto numSources = juce::jmin (internalBuffer.getNumChannels(), matrix.getNumSourceChannels());
    const auto numDestinations = juce::jmin (output.getNumChannels(), matrix.getNumDestinationChannels());

    addChannels (output, numSources, numSamples, [&] (int source)
    {
        const auto destination = matrix.getConnection (source);
        return destination < numDestinations ? destination : -1;
    });

    if (matrix.meteringEnabled)
    {
        for (int i = 0; i < numSources; ++i)
            matrix.sourceLevels[static_cast<size_t> (i)] = internalBuffer.getMagnitude (i, 0, numSamples);

        for (int i = 0; i < numDestinations; ++i)
            matrix.destinationLevels[static_cast<size_t> (i)] = output.getMagnitude (i, 0, numSamples);
    }
}

void ModulatorSynth::updateOutputDisplay (int numSamples)
{
    if (! isRootChain())
        return;

    for (int i = 0; i < juce::jmin (2, internalBuffer.getNumChannels()); ++i)
        displayLevels[static_cast<size_t> (2 * i + 1)] = internalBuffer.getMagnitude (i, 0, numSamples) * gain * getBalanceGain (i != 0);
}

//==============================================================================
void ModulatorSynth::processEventBuffer (const OrvaEventBuffer& incoming, int numSamples)
{
    eventBuffer.copyFrom (incoming);

    if (timersInUse)
    {
        changedTimers = 0;

        for (int i = 0; i < numTimers; ++i)
            insertNextTick (i, eventBuffer, 0, numSamples);
    }

    if (isRootChain())
        insertTransportEvents (numSamples);

    midiProcessorChain->renderEventBuffer (eventBuffer, numSamples);
}

bool ModulatorSynth::startSynthTimer (MidiProcessor& processor, double interval, int timeStamp)
{
    auto timerIndex = processor.getSynthTimerIndex();

    if (timerIndex < 0)
    {
        timerIndex = takeFreeTimer (interval);

        if (timerIndex < 0)
            return false;

        midiProcessorChain->giveTimerTo (processor, timerIndex);
    }

    const auto secondsPerSample = getSampleRate() > 0.0 ? 1.0 / getSampleRate() : 0.0;
    const auto i = static_cast<size_t> (timerIndex);
    auto start = getMainController()->getUptime() + timeStamp * secondsPerSample;

    // At a tick it counts from the time when that was due.
    if (const auto tick = lastTickTimes[i].load(); std::abs (tick - start) < OrvaEventBuffer::rasterSize * secondsPerSample)
        start = tick;

    timerIntervals[i] = interval;
    nextTimerTimes[i] = start + interval;
    changedTimers |= 1u << timerIndex;
    timersInUse = true;
    return true;
}

int ModulatorSynth::takeFreeTimer (double interval) noexcept
{
    for (int i = 0; i < numTimers; ++i)
        if (double stopped = 0.0; timerIntervals[static_cast<size_t> (i)].compare_exchange_strong (stopped, interval))
            return i;

    return -1;
}

void ModulatorSynth::stopSynthTimer (int timerIndex)
{
    timerIntervals[static_cast<size_t> (timerIndex)] = 0.0;
    nextTimerTimes[static_cast<size_t> (timerIndex)] = 0.0;
    changedTimers |= 1u << timerIndex;
}

/** Only one tick at a time is in the buffer, since it may set another interval. One that is overdue comes at once. */
void ModulatorSynth::insertNextTick (int timerIndex, OrvaEventBuffer& buffer, int firstPlace, int numSamples)
{
    const auto i = static_cast<size_t> (timerIndex);
    const auto interval = timerIntervals[i].load();
    const auto now = getMainController()->getUptime();

    if (interval <= 0.0)
        return;

    const DebugLogger::ScopedPerformanceWarning measure (DebugLogger::Location::TimerCallback, this);
    constexpr double roundingError = 0.001;     // or a tick on the raster would come a step early

    const auto next = nextTimerTimes[i].load();
    const auto offset = static_cast<int> (juce::jlimit (0.0, 1.0e9, (next - now) * getSampleRate() + roundingError));
    const auto timeStamp = offset - offset % OrvaEventBuffer::rasterSize;

    if (timeStamp >= numSamples || ! buffer.addEvent (OrvaEvent::createTimerEvent (timerIndex, timeStamp), firstPlace))
        return;

    lastTickTimes[i] = next;
    nextTimerTimes[i] = next + interval;
}

void ModulatorSynth::updateTimerEvents (OrvaEventBuffer& buffer, int processedEvent, int numSamples)
{
    const auto& event = buffer[processedEvent];

    if (! timersInUse || (changedTimers == 0 && ! event.isTimerEvent()))
        return;

    const auto changed = changedTimers.exchange (0) | (event.isTimerEvent() ? 1u << event.getTimerIndex() : 0u);

    for (int timer = 0; timer < numTimers; ++timer)
    {
        if ((changed & (1u << timer)) == 0)
            continue;

        for (int i = processedEvent + 1; i < buffer.getNumUsed(); ++i)
            if (buffer[i].isTimerEvent() && buffer[i].getTimerIndex() == timer)
                buffer[i].ignoreEvent (true);

        insertNextTick (timer, buffer, processedEvent + 1, numSamples);
    }
}

/** Tells the modules of the host's start and stop, and of the ticks of the clock's grid. */
void ModulatorSynth::insertTransportEvents (int numSamples)
{
    const auto& host = getMainController()->getHostPosition();

    if (host.isPlaying != lastPlayState)
    {
        lastPlayState = host.isPlaying;
        eventBuffer.addEvent (OrvaEvent (host.isPlaying ? OrvaEvent::Type::MidiStart : OrvaEvent::Type::MidiStop, 0, 0));
    }

    if (! host.isPlaying || clockExponent == noClock)
        return;

    const auto ticksPerQuarter = std::exp2 (clockExponent.load());
    const auto ticksPerSample = ticksPerQuarter * host.bpm / (60.0 * getSampleRate());
    const auto start = host.ppqPosition * ticksPerQuarter, end = start + numSamples * ticksPerSample;

    // A block that follows the last one goes on with the next tick, so that none is lost or told twice when positions are rounded.
    if (! (std::abs (start - clockPosition) <= ticksPerSample))
        nextClockTick = std::ceil (start - 0.5 * ticksPerSample);

    for (; nextClockTick < end - 0.5 * ticksPerSample; ++nextClockTick)
    {
        const auto position = juce::jlimit (0, numSamples - 1, juce::roundToInt ((nextClockTick - start) / ticksPerSample));
        OrvaEvent tick (OrvaEvent::Type::SongPosition, position % 128, (position / 128) % 128);
        tick.setTimeStamp (position);
        eventBuffer.addEvent (tick);
    }

    clockPosition = end;
}

} // namespace orva
