#pragma once

#include "base/events/OrvaEventBuffer.h"

namespace orva
{

/** How far the song is, and where in it the module tree stands.

    The tree renders in steps of 8 samples, so it is up to 7 of them ahead of the host. Blocks that had to be silent leave it behind, until it
    is led through them unheard. What it renders beside the song moves neither. The audio thread moves the clock, and any may ask it. */
class SongClock
{
public:
    /** The host has started its audio, and the song goes on from where it was. Returns whether it had been playing. */
    bool restart (double newSampleRate) noexcept
    {
        treeTime = getTime();
        sampleRate = newSampleRate;
        unheardTime = 0.0;
        numAhead = 0;
        return hasBegun.exchange (false);
    }

    /** The next block is part of the song. What the host has got before the first one isn't. */
    void begin() noexcept                           { hasBegun = true; }

    /** The tree has gone so far, be it heard or not. */
    void moveTree (int numSamples) noexcept
    {
        const auto seconds = toSeconds (numSamples);
        numAhead += numSamples;

        if (mode == Mode::besideSong)
            timeBesideSong += seconds;
        else
            treeTime = treeTime + seconds;

        if (mode == Mode::catchingUp)
            unheardTime = unheardTime + seconds;
    }

    /** The host has got samples from the tree. Returns how many are left for its next block. */
    int handOut (int numSamples) noexcept           { return numAhead -= numSamples; }

    /** The host has got silence instead. */
    void miss (int numSamples) noexcept
    {
        constexpr auto longestSilence = 1 << 22;    // a minute or more: none that is longer is worth the time that it takes to catch up

        if (hasBegun && mode != Mode::besideSong)
            numAhead = juce::jmax (-longestSilence, numAhead - numSamples);
    }

    /** While it lives, the tree is led through what it has missed. */
    struct CatchingUp
    {
        explicit CatchingUp (SongClock& c) noexcept : clock (c)     { clock.mode = Mode::catchingUp; }
        ~CatchingUp()                                               { clock.mode = Mode::playing; }

        SongClock& clock;
        JUCE_DECLARE_NON_COPYABLE (CatchingUp)
    };

    /** While it lives, the song stands still, and the tree renders how what sounds now would go on. */
    struct BesideSong
    {
        explicit BesideSong (SongClock& c) noexcept : clock (c), songPosition (c.numAhead)
        {
            clock.mode = Mode::besideSong;
            clock.numAhead = juce::jmax (0, songPosition);
        }

        ~BesideSong()
        {
            clock.mode = Mode::playing;
            clock.numAhead = songPosition;
            clock.unheardTime = clock.unheardTime - std::exchange (clock.timeBesideSong, 0.0);
        }

        SongClock& clock;
        const int songPosition;
        JUCE_DECLARE_NON_COPYABLE (BesideSong)
    };

    //==============================================================================
    /** Samples from the host's position to that of the tree; when it is negative, the tree has missed them. */
    int getNumAhead() const noexcept                { return numAhead; }

    /** What the tree has to render, in whole steps, before the host can get so many samples. */
    int countNewSamples (int numWanted) const noexcept
    {
        constexpr auto step = OrvaEventBuffer::rasterSize;
        return juce::jmax (0, numWanted - numAhead + step - 1) / step * step;
    }

    /** Samples through which the tree has yet to be led. While that happens, time stamps count from the present step as always, so this is 0. */
    int getNumMissed() const noexcept               { return isCatchingUp() ? 0 : juce::jmax (0, -numAhead); }
    bool isCatchingUp() const noexcept              { return mode == Mode::catchingUp; }
    bool isBesideSong() const noexcept              { return mode == Mode::besideSong; }

    /** Seconds of the song so far. */
    double getTime() const noexcept
    {
        const auto numMissed = getNumMissed();
        return numMissed > 0 ? treeTime + toSeconds (numMissed) : treeTime.load();
    }

    /** Seconds of the song that were not rendered, less those that were rendered beside it. For what only moves while it is rendered. */
    double getUnheardTime() const noexcept          { return unheardTime; }

private:
    enum class Mode { playing, catchingUp, besideSong };

    /** Some hosts start without a rate. */
    double toSeconds (int numSamples) const noexcept    { return sampleRate > 0.0 ? numSamples / sampleRate : 0.0; }

    std::atomic<Mode> mode { Mode::playing };
    std::atomic<bool> hasBegun { false };
    std::atomic<int> numAhead { 0 };
    std::atomic<double> sampleRate { 0.0 }, treeTime { 0.0 }, unheardTime { 0.0 };
    double timeBesideSong = 0.0;
};

} // namespace orva
