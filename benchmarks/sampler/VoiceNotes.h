#pragma once

#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"

namespace orva::bench
{

inline constexpr double sampleRate = 44100.0;    // the samples have another one
inline constexpr int samplesPerIteration = 2048;

/** All synthesisers get the same notes: in each iteration some new ones, and the oldest end. Each has its own key or channel, and a
    sample of 48 kHz that is long enough. */
class Notes
{
public:
    explicit Notes (int number) : numVoices (number) {}

    /** Both functions get a channel from 0 on, and a key. */
    template <typename NoteOn, typename NoteOff>
    void next (NoteOn&& noteOn, NoteOff&& noteOff)
    {
        for (int i = 0; i < getNumPerIteration(); ++i, ++numStarted)
        {
            if (numStarted >= numVoices)
                noteOff (getChannel (numStarted - numVoices), getKey (numStarted - numVoices));

            noteOn (getChannel (numStarted), getKey (numStarted));
        }
    }

    int getNumPerIteration() const noexcept             { return (numVoices + 31) / 32; }

    /** After so many, as many sound as are wanted. */
    int getNumIterationsToStart() const noexcept        { return numVoices / getNumPerIteration() + 4; }

    bool doSound (int numSounding) const noexcept       { return std::abs (numSounding - numVoices) <= getNumPerIteration(); }

    static constexpr int firstKey = 28, lastKey = 71;
    static constexpr int velocity = 20;     // of a single layer

private:
    static constexpr int numKeys = lastKey - firstKey + 1, numChannels = 8;

    static int getKey (int index)                       { return firstKey + index % numKeys; }
    static int getChannel (int index)                   { return index / numKeys % numChannels; }

    const int numVoices;
    int numStarted = 0;
};

/** Plays them into an instance. */
class NotePlayer
{
public:
    NotePlayer (MainController& c, int numVoices, int blockSize) : notes (numVoices), controller (c), audio (2, blockSize)
    {
        controller.prepareForPlayback (sampleRate, blockSize);

        // Much faster than real time, the disk would be late.
        for (int i = 0; i < notes.getNumIterationsToStart(); ++i)
        {
            renderNext();
            waitForLoader();
        }
    }

    void renderNext()
    {
        notes.next ([&] (int channel, int key) { midi.addEvent (juce::MidiMessage::noteOn (channel + 1, key, (juce::uint8) Notes::velocity), 0); },
                    [&] (int channel, int key) { midi.addEvent (juce::MidiMessage::noteOff (channel + 1, key), 0); });

        for (int i = 0; i < samplesPerIteration; i += audio.getNumSamples())
            controller.renderBlock (audio, midi);
    }

    void waitForLoader();

    Notes notes;

private:
    MainController& controller;
    juce::AudioBuffer<float> audio;
    juce::MidiBuffer midi;      // empty after each block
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

inline void NotePlayer::waitForLoader()
{
    const LoaderIsDone wait (controller.getSampleThreadPool());
}

} // namespace orva::bench
