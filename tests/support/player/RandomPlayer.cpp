#include "tests/support/player/RandomPlayer.h"
#include "tests/support/player/Sanitizers.h"

#include <juce_events/juce_events.h>
#include <sys/resource.h>
#include <thread>

namespace orva::test
{

namespace
{
constexpr double roundSeconds = 10.0;
constexpr double longestWait = 0.1;
constexpr float silence = 0.0001f;          // -80 dB
constexpr float tooLoud = 16.0f;            // 24 dB
constexpr int reportsOfAKind = 5;

constexpr double allowedLoad = ORVA_UNDER_SANITIZER ? 30.0 : 1.0;

double now()
{
    return juce::Time::getMillisecondCounterHiRes() * 0.001;
}

/** Tells work from waiting, so that a busy machine doesn't look like a slow instrument. */
struct ThreadClock
{
    double wall = now(), cpu = cpuSeconds();
    long waits = numWaits();

    static double cpuSeconds()
    {
        timespec time {};
        clock_gettime (CLOCK_THREAD_CPUTIME_ID, &time);
        return static_cast<double> (time.tv_sec) + 1.0e-9 * static_cast<double> (time.tv_nsec);
    }

    static long numWaits()
    {
        rusage usage {};
        getrusage (RUSAGE_THREAD, &usage);
        return usage.ru_nvcsw;
    }
};
}

RandomPlayer::RandomPlayer (PlayedInstrument& toPlay, std::vector<Action> actionsToDraw)
    : instrument (toPlay), actions (std::move (actionsToDraw))
{
    actions.push_back ({ "restart the audio", [this] (juce::Random& random) { restartAudio (random); }, true });
}

juce::StringArray RandomPlayer::play (const Settings& newSettings)
{
    start (newSettings);

    std::atomic<bool> finished { false };
    std::thread audioThread;

    if (! settings.onOneThread)
        audioThread = std::thread ([&]
        {
            for (auto due = now(); ! finished;)
            {
                const auto length = renderBlock();
                std::this_thread::sleep_for (std::chrono::duration<double> (due - now()));
                due = juce::jmax (due + length, now());     // as a sound card, which doesn't catch up on what came late
            }
        });

    for (double rest = settings.seconds; rest > 0.0; rest -= roundSeconds)
    {
        playRound (juce::jmin (rest, roundSeconds));
        waitForSilence();
    }

    finished = true;

    if (audioThread.joinable())
        audioThread.join();

    return problems;
}

void RandomPlayer::start (const Settings& newSettings)
{
    settings = newSettings;
    actionRandom.setSeed (settings.seed);
    noteRandom.setSeed (settings.seed + 1);

    position = lastLoudSample = clicksAllowedUntil = 0;
    problems.clear();
    numberOfKind.clear();
    recentActions.clear();
    prepareInstrument();
}

void RandomPlayer::prepareInstrument()
{
    output.setSize (instrument.numOutputs(), settings.largestBlock);
    clickDetectors.resize (static_cast<size_t> (output.getNumChannels()));
    clickOrigin = position;

    for (auto& detector : clickDetectors)
        detector.prepare (settings.sampleRate);

    instrument.prepare (settings.sampleRate, settings.largestBlock);
}

/** As hosts do while keys are held. */
void RandomPlayer::restartAudio (juce::Random& random)
{
    constexpr std::array sampleRates { 44100.0, 48000.0, 96000.0 };
    constexpr std::array blockSizes { 32, 100, 256, 441, 1024, 2048 };

    const std::scoped_lock lock (renderMutex);
    settings.sampleRate = sampleRates[static_cast<size_t> (random.nextInt (static_cast<int> (sampleRates.size())))];
    settings.largestBlock = blockSizes[static_cast<size_t> (random.nextInt (static_cast<int> (blockSizes.size())))];
    prepareInstrument();
}

//==============================================================================
void RandomPlayer::playRound (double seconds)
{
    const auto end = position + static_cast<juce::int64> (seconds * settings.sampleRate);
    notesAreComing = true;

    while (position < end)
    {
        deliverMessagesFor (actionRandom.nextDouble() * 2.0 / settings.actionsPerSecond);
        performSomeAction();
    }

    notesAreComing = false;
}

void RandomPlayer::waitForSilence()
{
    const auto begin = position.load();
    const auto silentFor = static_cast<juce::int64> (0.2 * settings.sampleRate);
    const auto end = begin + static_cast<juce::int64> (settings.releaseSeconds * settings.sampleRate);

    while (position - juce::jmax (begin, lastLoudSample.load()) < silentFor)
    {
        if (position > end)
        {
            report ("hanging note", "still sounding " + juce::String (settings.releaseSeconds) + " s after the last note-off");
            return;
        }

        deliverMessagesFor (0.01);
    }
}

void RandomPlayer::performSomeAction()
{
    const auto numActions = static_cast<int> (actions.size()) - (settings.restartsAudio ? 0 : 1);

    if (numActions == 0)
        return;

    const auto& action = actions[static_cast<size_t> (actionRandom.nextInt (numActions))];

    {
        std::scoped_lock lock (mutex);
        recentActions.add (juce::String (static_cast<double> (position) / settings.sampleRate, 3) + " s " + action.name);

        if (recentActions.size() > 6)
            recentActions.remove (0);
    }

    if (action.mayClick)
        clicksAllowedUntil = std::numeric_limits<juce::int64>::max();

    action.perform (actionRandom);

    if (action.mayClick)
        clicksAllowedUntil = position + static_cast<juce::int64> (0.1 * settings.sampleRate);
}

void RandomPlayer::deliverMessagesFor (double seconds)
{
    auto* messages = juce::MessageManager::getInstance();

    if (! settings.onOneThread)
    {
        messages->runDispatchLoopUntil (juce::jmax (1, juce::roundToInt (seconds * 1000.0)));
        return;
    }

    const auto end = position + static_cast<juce::int64> (seconds * settings.sampleRate);

    do
    {
        renderBlock();
        messages->runDispatchLoopUntil (0);
    }
    while (position < end);
}

//==============================================================================
double RandomPlayer::renderBlock()
{
    const std::scoped_lock lock (renderMutex);
    const auto numSamples = settings.changingBlockSizes ? 1 + noteRandom.nextInt (settings.largestBlock) : settings.largestBlock;

    output.setSize (output.getNumChannels(), numSamples, false, false, true);
    output.clear();

    juce::MidiBuffer midi;
    addNoteOffs (midi, numSamples);

    if (notesAreComing)
        addNotes (midi, numSamples);

    const ThreadClock before;
    instrument.process (output, midi);
    const ThreadClock after;

    checkTime (numSamples, after.cpu - before.cpu, after.waits > before.waits ? after.wall - before.wall : 0.0);
    checkOutput (output);
    position += numSamples;
    return numSamples / settings.sampleRate;
}

void RandomPlayer::addNotes (juce::MidiBuffer& midi, int numSamples)
{
    const auto expected = settings.notesPerSecond * numSamples / settings.sampleRate;

    for (auto chance = expected; chance > 0.0; chance -= 1.0)
    {
        if (noteRandom.nextDouble() >= chance)
            continue;

        const auto offset = noteRandom.nextInt (numSamples);
        const auto number = 24 + noteRandom.nextInt (80);
        const auto seconds = 0.02 + 1.5 * std::pow (noteRandom.nextDouble(), 3.0);

        midi.addEvent (juce::MidiMessage::noteOn (1, number, 0.05f + 0.95f * noteRandom.nextFloat()), offset);
        held.push_back ({ number, position + offset + static_cast<juce::int64> (seconds * settings.sampleRate) });
    }

    if (noteRandom.nextDouble() < expected * 0.1)
    {
        pedalDown = ! pedalDown;
        midi.addEvent (juce::MidiMessage::controllerEvent (1, 64, pedalDown ? 127 : 0), numSamples - 1);
    }
}

void RandomPlayer::addNoteOffs (juce::MidiBuffer& midi, int numSamples)
{
    const bool all = ! notesAreComing;

    std::erase_if (held, [&] (const HeldNote& note)
    {
        if (! all && note.end >= position + numSamples)
            return false;

        const auto offset = static_cast<int> (juce::jlimit<juce::int64> (0, numSamples - 1, note.end - position));
        midi.addEvent (juce::MidiMessage::noteOff (1, note.number, 0.5f), offset);
        return true;
    });

    if (all && std::exchange (pedalDown, false))
        midi.addEvent (juce::MidiMessage::controllerEvent (1, 64, 0), numSamples - 1);
}

//==============================================================================
void RandomPlayer::checkOutput (const juce::AudioBuffer<float>& block)
{
    const auto numSamples = block.getNumSamples();

    for (int channel = 0; channel < block.getNumChannels(); ++channel)
    {
        const auto* samples = block.getReadPointer (channel);
        const auto range = juce::FloatVectorOperations::findMinAndMax (samples, numSamples);
        const auto peak = juce::jmax (-range.getStart(), range.getEnd());
        const auto sum = std::accumulate (samples, samples + numSamples, 0.0f);     // not a number if any sample isn't

        if (! std::isfinite (sum) || peak > tooLoud)
        {
            report ("bad samples", "channel " + juce::String (channel) + " peaks at " + juce::String (peak));
            continue;
        }

        if (peak > silence)
            lastLoudSample = position + numSamples;

        clickDetectors[static_cast<size_t> (channel)].process (samples, numSamples, [&] (ClickDetector::Click click)
        {
            if (const auto time = clickOrigin + click.sample; time > clicksAllowedUntil)
                report ("click", "at " + juce::String (static_cast<double> (time) / settings.sampleRate, 4) + " s, channel "
                                     + juce::String (channel) + ", " + juce::String (juce::Decibels::gainToDecibels (click.size), 1) + " dB");
        });
    }
}

/** Counts over at least 512 samples: a short block may take longer than it lasts. */
void RandomPlayer::checkTime (int numSamples, double cpuSeconds, double waitedSeconds)
{
    cpuSecondsSoFar += cpuSeconds;
    samplesSoFar += numSamples;

    if (waitedSeconds > longestWait * allowedLoad)
        report ("late block", "waited for " + juce::String (waitedSeconds * 1000.0, 1) + " ms");

    if (samplesSoFar < juce::jmax (512, settings.largestBlock))
        return;

    const auto load = cpuSecondsSoFar / (samplesSoFar / settings.sampleRate);

    if (load > allowedLoad)
        report ("late block", "took " + juce::String (load, 1) + " times as long as it lasts");

    cpuSecondsSoFar = 0.0;
    samplesSoFar = 0;
}

void RandomPlayer::report (const juce::String& kind, const juce::String& details)
{
    std::scoped_lock lock (mutex);

    if (++numberOfKind[kind] <= reportsOfAKind)
        problems.add (kind + " at " + juce::String (static_cast<double> (position) / settings.sampleRate, 3) + " s: " + details
                      + " (seed " + juce::String (settings.seed) + "; last actions: " + recentActions.joinIntoString (", ") + ")");
}

} // namespace orva::test
