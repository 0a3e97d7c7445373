#pragma once

#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"

namespace orva::bench
{

inline constexpr double sampleRate = 44100.0;    // the samples have another one
inline constexpr int blockSize = 64, blocksPerIteration = 32, numVoices = 48, firstKey = 28;

/** Both synthesisers get the same notes: a new one in each iteration, and the oldest one ends. */
struct Notes
{
    template <typename NoteOn, typename NoteOff>
    void next (NoteOn&& noteOn, NoteOff&& noteOff)
    {
        if (numStarted >= numVoices)
            noteOff (getKey (numStarted - numVoices));

        noteOn (getKey (numStarted++));
    }

    static int getKey (int index)    { return firstKey + index % (numVoices + 1); }

    static constexpr int velocity = 20;     // of a single layer
    int numStarted = 0;
};

/** Plays them into an instance. */
class NotePlayer
{
public:
    explicit NotePlayer (MainController& c) : controller (c) {}

    void renderNext()
    {
        notes.next ([&] (int key) { midi.addEvent (juce::MidiMessage::noteOn (1, key, (juce::uint8) Notes::velocity), 0); },
                    [&] (int key) { midi.addEvent (juce::MidiMessage::noteOff (1, key), 0); });

        for (int i = 0; i < blocksPerIteration; ++i)
            controller.renderBlock (audio, midi);
    }

private:
    MainController& controller;
    juce::AudioBuffer<float> audio { 2, blockSize };
    juce::MidiBuffer midi;      // empty after each block
    Notes notes;
};

//==============================================================================
/** Waits until the sample-loading thread has done all that was asked of it. */
class LoaderIsDone : public SampleThreadPool::Job
{
public:
    explicit LoaderIsDone (SampleThreadPool& pool) : Job ("LoaderIsDone")
    {
        pool.addJob (this);
        finished.wait();
    }

    ~LoaderIsDone() override    { retire(); }

private:
    Status runJob() override
    {
        finished.signal();
        return Status::finished;
    }

    juce::WaitableEvent finished;
};

} // namespace orva::bench
