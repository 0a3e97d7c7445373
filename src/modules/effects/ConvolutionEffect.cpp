/*
 * Adds a convolved copy of the sound to the dry signal, with the impulse made from an audio file
 * on a loading thread. Changes of the file, its range or a setting that shapes the impulse are
 * counted as requests; the thread compares that count with the last one it has served and hands
 * the result to the convolution. The audio thread runs copy, convolution, predelay and gains, and
 * picks up the remaining settings by itself. When exporting it waits for the thread, otherwise it
 * plays on with what is there.
 */
#include "modules/effects/ConvolutionEffect.h"
#include "base/threads/RunGuarded.h"
#include "base/threads/WakeUp.h"
#include "core/controller/BlockRenderer.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/logging/DebugLogger.h"
#include "dsp/convolution/ImpulseResponse.h"

namespace orva
{

// Serves requests by number: numRequested counts what was asked for, numDone is the newest request
// that has been dealt with, and the thread is busy while they differ. Several requests in a row
// thus cost one impulse.
class ConvolutionEffect::LoadingThread : public juce::Thread
{
public:
    explicit LoadingThread (ConvolutionEffect& e) : Thread ("Convolution Impulse Calculation"), effect (e) {}

    ~LoadingThread() override
    {
        // The flag is set before the wake-up, so the loop finds it when it comes round. The wait
        // has no time limit, as run() uses the effect until its end.
        signalThreadShouldExit();
        wakeUp.wake();
        stopThread (-1);
    }

    /** Any thread. An instrument that is silent for a change, such as a preset's, stays so until the new impulse is there. After a
        restart of the audio it plays at once. */
    void request (bool isRestart = false) noexcept
    {
        {
            // Ticket and count change under one lock. Otherwise endSilence() could find all
            // requests done between the two steps and give back a ticket that was just taken for
            // this one.
            const juce::SpinLock::ScopedLockType lock (silenceLock);
            auto& killState = effect.getMainController()->getKillStateHandler();

            // A ticket is taken only while the thread runs, because nobody else would give it
            // back.
            if (! isRestart && ! silence.isHeld() && isThreadRunning() && ! effect.nonRealtime && killState.isChanging())
                silence = SuspendHelpers::ScopedTicket (killState);

            ++numRequested;
        }

        wakeUp.wake();

        if (isRestart)
            notify();       // the host waits, and no knob is being turned
    }

    /** Any thread: something may have changed that needs no new impulse. */
    void wake() noexcept            { wakeUp.wake(); }

    // A thread that has not started does not count as busy, so nobody waits for work that can't be
    // done yet.
    bool isBusy() const noexcept    { return isThreadRunning() && numDone != numRequested; }

private:
    void run() override
    {
        const juce::ScopedNoDenormals noDenormals;

        while (! threadShouldExit())
        {
            // The number is read before the work and stored after it. If request 6 arrives while 5
            // is being prepared, numDone becomes 5, the effect stays busy and the silence is held
            // for another round.
            const auto request = getNewestRequest();

            if (numDone != request)
            {
                runGuarded ([this] { effect.prepareImpulse(); });      // else the last one stays
                numDone = request;

                // The pause gathers the requests of the next 50 ms into one impulse. It is left
                // out when the instrument was silent for this thread, as each delay would then be
                // heard as a gap.
                if (! endSilence())
                    wait (50);    // a knob that is being turned asks all the time
            }

            // These two run after a wake-up without a request as well: a switched background
            // thread and an impulse that has faded out both just wake the thread.
            effect.updateBackgroundThreads();
            effect.convolution.freePreviousImpulse();
            wakeUp.wait();
        }
    }

    /** A file that is being exchanged asks more than once. */
    int getNewestRequest() const
    {
        // Waits until whoever exchanges the file lets go of the lock, so that all requests made
        // under it are covered by the number returned.
        const juce::ScopedLock lock (effect.getAudioFileLock());
        return numRequested;
    }

    /** Unless there is more to do. True when the instrument has waited for this thread. */
    bool endSilence()
    {
        const juce::SpinLock::ScopedLockType lock (silenceLock);
        const auto wasSilent = silence.isHeld();

        // With a newer request open the ticket is kept, yet the result is still true, so the
        // caller goes on without its pause.
        if (numDone == numRequested)
            silence = {};

        return wasSilent;
    }

    ConvolutionEffect& effect;
    WakeUp wakeUp;
    juce::SpinLock silenceLock;
    SuspendHelpers::ScopedTicket silence;
    std::atomic<int> numRequested { 0 }, numDone { 0 };
};

//==============================================================================
const Attribute ConvolutionEffect::attributes[]
{
    { DryGain,             "DryGain",             -100.0f,  attribute::limited<&ConvolutionEffect::dryGain, -100, 100> },
    { WetGain,             "WetGain",             0.0f,     attribute::limited<&ConvolutionEffect::wetGain, -100, 100> },
    { Latency,             "Latency",             0.0f,     attribute::number<&ConvolutionEffect::latency> },
    { ImpulseLength,       "ImpulseLength",       1.0f,     attribute::custom<ConvolutionEffect> ([] (auto&) { return 1.0f; }, [] (auto&, float) {}) },
    { ProcessInput,        "ProcessInput",        1.0f,     attribute::onFromHalf<&ConvolutionEffect::processInput> },
    { UseBackgroundThread, "UseBackgroundThread", 0.0f,     attribute::onAboveHalf<&ConvolutionEffect::useBackgroundThread> },
    { Predelay,            "Predelay",            0.0f,     attribute::number<&ConvolutionEffect::predelay> },
    Attribute { HiCut,     "HiCut",               20000.0f, attribute::number<&ConvolutionEffect::highCut> }.ifMissing (20000.0f),
    { Damping,             "Damping",             0.0f,     attribute::limited<&ConvolutionEffect::damping, -100, 100> },
    { FFTType,             "FFTType",             0.0f,     attribute::number<&ConvolutionEffect::fftType> }
};

// The loading thread is created here but started by prepareToPlay(), when sample rate and block
// size are known.
ConvolutionEffect::ConvolutionEffect (MainController* controller, const juce::String& id)
    : MasterEffectProcessor (controller, id),
      AudioSampleProcessor (static_cast<Processor&> (*this)),
      nonRealtime (controller->getSampleManager().isNonRealtime()),
      loadingThread (std::make_unique<LoadingThread> (*this))
{
    addAttributes (attributes, 0.0f);
    modChains.finalise();
    convolution.previousImpulseEnded = [this] { loadingThread->wake(); };
}

// Defined here because LoadingThread is an incomplete type in the header, and unique_ptr needs the
// whole type to delete it.
ConvolutionEffect::~ConvolutionEffect() = default;

// Sorts the settings by what they cost. The gains need nothing, as each block reads them; the
// predelay raises a flag, because its lines belong to the audio thread; the background switch
// wakes the loading thread; the rest asks for a new impulse.
void ConvolutionEffect::attributeChanged (int index)
{
    if (index == ProcessInput)
        convolution.setEnabled (processInput);
    else if (index == Predelay)
        predelayChanged = true;
    else if (index == UseBackgroundThread)
        loadingThread->wake();
    else if (index != DryGain && index != WetGain)
        loadingThread->request();
}

//==============================================================================
// The impulse

void ConvolutionEffect::loadedFileChanged()
{
    isFileMissing = false;
    loadingThread->request();
}

void ConvolutionEffect::loadedFileIsMissing (const juce::String& reference)
{
    isFileMissing = true;
    reportProblem (reference, "it is missing or damaged");
}

void ConvolutionEffect::sampleRangeChanged()
{
    loadingThread->request();
}

void ConvolutionEffect::reportProblem (const juce::String& fileName, const juce::String& problem)
{
    const auto text = "The impulse response " + fileName + " can't be used: " + problem + ".";
    getMainController()->getDebugLogger().logMessage (getId() + ": " + text);
    getMainController()->postOverlayMessage (OverlayMessageBroadcaster::CustomError, text);
}

/** On the loading thread. */
void ConvolutionEffect::prepareImpulse()
{
    // Without a file the impulse stays empty and the result is ok, which also clears an earlier
    // isFileUnusable.
    const auto file = getDisplayedFile();
    juce::AudioBuffer<float> impulse;

    auto result = juce::Result::ok();

    if (file.data != nullptr)
        result = makeImpulse (*file.data, file.range, getFileSampleRate(), { getSampleRate(), juce::Decibels::decibelsToGain (damping.get()), highCut }, impulse);

    if (result.failed())
        reportProblem (file.reference, result.getErrorMessage());

    isFileUnusable = result.failed();
    // The length in seconds goes into the reported tail: 96000 samples at 48 kHz give 2 seconds.
    // Before the sample rate is known it is 0 instead of a division by zero.
    impulseSeconds = getSampleRate() > 0.0 ? impulse.getNumSamples() / getSampleRate() : 0.0;
    convolution.setImpulse (impulse, { 2, getLargestBlockSize(), static_cast<unsigned int> (juce::jmax (0, fftType.get())), useBackgroundThread && ! nonRealtime });
}

void ConvolutionEffect::nonRealtimeModeChanged (bool isNonRealtime)
{
    nonRealtime = isNonRealtime;
    updateBackgroundThreads();
}

bool ConvolutionEffect::isPreparing() const noexcept    { return loadingThread->isBusy(); }

void ConvolutionEffect::updateBackgroundThreads()
{
    convolution.setUseBackgroundThread (useBackgroundThread && ! nonRealtime);
}

/** A host that exports would else be through before the room is there. */
void ConvolutionEffect::waitForImpulse()
{
    // Sleeps in steps of a millisecond, at most 10000 of them, so a stuck impulse can't hold up an
    // export for good. Outside an export the loop ends at once and the audio thread isn't blocked.
    for (int i = 0; i < 10000 && loadingThread->isBusy() && getMainController()->getBlockRenderer().isExporting(); ++i)
        juce::Thread::sleep (1);
}

//==============================================================================
// The sound

void ConvolutionEffect::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    // Compared before the base class is told the new values; afterwards there would be no
    // difference left to see.
    const auto isNew = newSampleRate != getSampleRate() || samplesPerBlock != getLargestBlockSize();
    MasterEffectProcessor::prepareToPlay (newSampleRate, samplesPerBlock);

    if (newSampleRate <= 0.0 || samplesPerBlock <= 0)
        return;

    wetBuffer.setSize (2, juce::jmax (samplesPerBlock, wetBuffer.getNumSamples()));
    convolution.prepare (newSampleRate);

    for (auto& line : predelayLines)
        line.prepareToPlay (newSampleRate);

    updatePredelay();
    clearTail();

    // An unchanged rate and block size keep the present impulse, which spares the host the wait.
    if (isNew)
        loadingThread->request (true);

    // Comes after the request. What was asked for before the first start has merely been counted,
    // and the first round serves it all.
    if (! loadingThread->isThreadRunning())
        loadingThread->startThread (juce::Thread::Priority::normal);
}

void ConvolutionEffect::updatePredelay() noexcept
{
    for (auto& line : predelayLines)
        line.setDelayTimeSeconds (predelay * 0.001);
}

void ConvolutionEffect::clearPredelay() noexcept
{
    for (auto& line : predelayLines)
        line.clear();
}

void ConvolutionEffect::clearTail()
{
    convolution.reset();
    clearPredelay();
}

void ConvolutionEffect::endRest()
{
    // The effect starts afresh after a rest: the newest impulse, no fades, an empty predelay and
    // both gains at their targets, so nothing glides in from the settings of earlier.
    waitForImpulse();
    convolution.skipFades();
    updatePredelay();
    clearPredelay();
    drySmoother.current = getDryLevel();
    wetSmoother.current = juce::Decibels::decibelsToGain (wetGain.get());
}

/** Without its file the effect must not swallow the sound. */
float ConvolutionEffect::getDryLevel() const noexcept
{
    return isFileMissing || isFileUnusable ? 1.0f : juce::Decibels::decibelsToGain (dryGain.get());
}

void ConvolutionEffect::GainSmoother::apply (float* const* channels, int numSamples, float target) noexcept
{
    // A one-pole filter only creeps towards its target, so the last bit is skipped. Then the quick
    // branch below can take over, from this block on.
    if (std::abs (current - target) < 0.00001f)
        current = target;

    if (current == target)
    {
        for (int c = 0; c < 2; ++c)
            juce::FloatVectorOperations::multiply (channels[c], current, numSamples);

        return;
    }

    for (int i = 0; i < numSamples; ++i)
    {
        // Each sample covers a hundredth of what is left: from 0 to 1 the gain is at about 0.63
        // after 100 samples, or 2 ms at 48 kHz.
        current = current * 0.99f + target * 0.01f;

        for (int c = 0; c < 2; ++c)
            channels[c][i] *= current;
    }
}

void ConvolutionEffect::processStereo (juce::AudioBuffer<float>& buffer, int startSample, int numSamples)
{
    waitForImpulse();

    if (predelayChanged.exchange (false))
        updatePredelay();

    float* const dry[] { buffer.getWritePointer (0, startSample), buffer.getWritePointer (1, startSample) };
    auto* const* wet = wetBuffer.getArrayOfWritePointers();

    // The convolution works in place, so it gets a copy and the dry signal stays in the host's
    // buffer. A block must not be longer than prepareToPlay() has announced.
    for (int c = 0; c < 2; ++c)
        juce::FloatVectorOperations::copy (wet[c], dry[c], numSamples);

    // What has left the room is still on its way through the predelay.
    constexpr auto longestPredelay = 0.1;
    // While the convolution reports sound, the count is kept at 0.1 s, or 4800 samples at 48 kHz.
    // After that each block is taken off: with 512 samples a block it reaches 0 in the tenth, and
    // the predelay has had time to run empty.
    const auto numLeft = convolution.process (wet, 2, numSamples) ? static_cast<int> (longestPredelay * getSampleRate()) : juce::jmax (0, numWetSamplesLeft - numSamples);
    const auto wasSounding = std::exchange (numWetSamplesLeft, numLeft) > 0;
    drySmoother.apply (dry, numSamples, getDryLevel());

    if (numLeft == 0)
    {
        // Done once, in the block where the count reaches 0. Else the lines, which stand still
        // from here on, would play their old content when the next sound arrives.
        if (wasSounding)
            clearPredelay();

        return;
    }

    // Without a predelay the lines run as well: a new one is crossfaded to what was heard before.
    for (size_t c = 0; c < 2; ++c)
        predelayLines[c].processBlock (wet[c], numSamples);

    wetSmoother.apply (wet, numSamples, juce::Decibels::decibelsToGain (wetGain.get()));

    for (int c = 0; c < 2; ++c)
        juce::FloatVectorOperations::addWithMultiply (dry[c], wet[c], 0.5f, numSamples);

    // The sum is not finite if either channel isn't, so one test does for both. It reads the last
    // sample, hence a block needs at least one.
    if (! std::isfinite (wet[0][numSamples - 1] + wet[1][numSamples - 1]))
        clearTail();    // else it would sound as long as the room does
}

} // namespace orva
