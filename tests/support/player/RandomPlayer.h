#pragma once

#include "tests/support/player/ClickDetector.h"

#include <juce_audio_basics/juce_audio_basics.h>
#include <atomic>
#include <functional>
#include <mutex>

namespace orva::test
{

/** The instrument of the random player: a headless instance, or a plug-in in a host. */
class PlayedInstrument
{
public:
    virtual ~PlayedInstrument() = default;

    virtual int numOutputs() const = 0;
    virtual void prepare (double sampleRate, int largestBlock) = 0;

    /** Called on the audio thread. */
    virtual void process (juce::AudioBuffer<float>&, juce::MidiBuffer&) = 0;
};

/** Plays an instrument at random: notes keep coming, while actions are drawn from a list and done on the calling thread,
    which also delivers the messages. Reports whatever a listener would complain about. The same seed gives the same
    notes and the same actions in the same order.

        RandomPlayer player (instrument, { { "bypass a random effect", [&] (juce::Random& random) { ... } } });
        const auto problems = player.play ({ .seconds = 3 });
*/
class RandomPlayer
{
public:
    struct Action
    {
        juce::String name;
        std::function<void (juce::Random&)> perform;
        bool mayClick = false;      /**< such as a new sample rate: clicks around it are not reported */
    };

    struct Settings
    {
        double seconds = 3.0;
        juce::int64 seed = 1;
        double sampleRate = 44100.0;
        int largestBlock = 512;
        bool changingBlockSizes = false;
        bool onOneThread = false;           /**< render between the actions instead of on a thread of its own */
        double releaseSeconds = 10.0;       /**< time until all must be silent after the last note-off */
        double notesPerSecond = 8.0;
        double actionsPerSecond = 10.0;
        bool mayClick = false;              /**< for instruments whose own modulation jumps */
        bool restartsAudio = true;          /**< one more action: stop, another block size and rate, start */
    };

    RandomPlayer (PlayedInstrument&, std::vector<Action>);

    /** Returns one line for each problem: clicks, hanging notes, late blocks, samples that are no numbers. */
    juce::StringArray play (const Settings&);

private:
    struct HeldNote
    {
        int number;
        juce::int64 end;
    };

    void start (const Settings&);
    void playRound (double seconds);
    void waitForSilence();

    void performSomeAction();
    void prepareInstrument();
    void restartAudio (juce::Random&);
    void deliverMessagesFor (double seconds);

    double renderBlock();       /**< Returns how long the block lasts. */
    void addNotes (juce::MidiBuffer&, int numSamples);
    void addNoteOffs (juce::MidiBuffer&, int numSamples);
    void checkOutput (const juce::AudioBuffer<float>&);
    void checkTime (int numSamples, double cpuSeconds, double waitedSeconds);
    void report (const juce::String& kind, const juce::String& details);

    PlayedInstrument& instrument;
    std::vector<Action> actions;            // the last one restarts the audio
    Settings settings;                      // changed by the calling thread while no block is rendered

    // the calling thread's
    juce::Random actionRandom;

    // the audio thread's
    juce::Random noteRandom;
    juce::AudioBuffer<float> output;
    std::vector<ClickDetector> clickDetectors;
    juce::int64 clickOrigin = 0;            // where the detectors began to count
    std::vector<HeldNote> held;
    bool pedalDown = false;
    double cpuSecondsSoFar = 0.0;
    int samplesSoFar = 0;

    // both threads'
    std::mutex renderMutex;                 // held while a block is rendered or the instrument is prepared
    std::atomic<juce::int64> position { 0 }, lastLoudSample { 0 }, clicksAllowedUntil { 0 };
    std::atomic<bool> notesAreComing { false };

    std::mutex mutex;                       // guards what follows
    juce::StringArray recentActions;
    juce::StringArray problems;
    std::map<juce::String, int> numberOfKind;
};

} // namespace orva::test
