#pragma once

#include "dsp/RateFactor.h"
#include "dsp/dynamics/EnvelopeDetector.h"
#include "dsp/dynamics/SlidingMaximum.h"

#include <utility>
#include <vector>

namespace chunkware_simple
{

/** Keeps a stereo signal below a threshold. It delays the signal by its attack time, to be down before a peak comes. */
class SimpleLimit
{
public:
    void setThresh (double decibels) noexcept           { threshold = decibels; linearThreshold.set (decibelsToGain (decibels)); }
    double getThresh() const noexcept                   { return threshold; }

    /** Also sets the latency, which is crossfaded while it sounds. Call it again after a change of the sample rate, or the
        latency stays what it was. */
    void setAttack (double milliseconds) noexcept
    {
        milliseconds = std::max (0.02, milliseconds);
        latency = static_cast<int> (std::min (static_cast<double> (delayed.size() - 1), 0.001 * milliseconds * getSampleRate()));
        detectors.setAttack (milliseconds);
    }

    double getAttack() const noexcept                   { return detectors.getAttack(); }

    void setRelease (double milliseconds) noexcept      { detectors.setRelease (milliseconds); }
    double getRelease() const noexcept                  { return detectors.getRelease(); }

    /** In samples. */
    int getLatency() const noexcept                     { return latency; }

    /** Allocates, and forgets all sound, when another rate needs longer lines or shorter ones. */
    void setSampleRate (double newRate)
    {
        detectors.setSampleRate (newRate);

        if (const auto newLength = getLengthAt (newRate); newLength != delayed.size())
        {
            delayed.resize (newLength);
            peaks = SlidingMaximum (newLength);
            latency = std::min (latency, static_cast<int> (newLength) - 1);
            initRuntime();
        }
    }

    static size_t getNumBytesAt (double sampleRate) noexcept    { return getLengthAt (sampleRate) * 2 * sizeof (Frame); }

    double getSampleRate() const noexcept               { return detectors.getSampleRate(); }

    void initRuntime() noexcept
    {
        peaks.reset();
        envelope = linearThreshold.getTarget();
        gain = 1.0;
        writeIndex = fadeLeft = 0;
        isFresh = true;
        std::fill (delayed.begin(), delayed.end(), Frame());
    }

    void process (double& left, double& right) noexcept
    {
        if (isFresh)
            linearThreshold.jump();

        const auto limit = linearThreshold.next (getSampleRate());

        if (peakHold != latency && fadeLeft == 0)
        {
            previousHold = std::exchange (peakHold, latency);
            fadeLeft = isFresh ? 0 : fadeLength;
        }

        // A peak holds the gain down until it has come out.
        const auto longestHold = fadeLeft > 0 ? std::max (peakHold, previousHold) : peakHold;
        const auto key = std::max (limit, std::max (std::abs (left), std::abs (right)));
        envelope = std::max (limit, detectors.next (peaks.next (key, static_cast<unsigned> (longestHold + 1)), envelope));
        gain = limit / envelope;

        delayed[static_cast<size_t> (writeIndex)] = { left, right };
        auto frame = getDelayed (peakHold);

        if (fadeLeft > 0)
        {
            const auto previous = getDelayed (previousHold);
            const auto part = static_cast<double> (fadeLeft--) / fadeLength;
            frame.left += part * (previous.left - frame.left);
            frame.right += part * (previous.right - frame.right);
        }

        writeIndex = wrap (writeIndex + 1);
        isFresh = false;
        left = frame.left * gain;
        right = frame.right * gain;
    }

    double getCurrentGain() const noexcept              { return gain; }

    /** The gain that brings the threshold up to full scale, as it glides. */
    double getMakeup() const noexcept                   { return 1.0 / linearThreshold.getCurrent(); }

private:
    struct Frame
    {
        double left = 0.0, right = 0.0;
    };

    static constexpr int fadeLength = 512;

    static size_t getLengthAt (double sampleRate) noexcept      { return 4096 * static_cast<size_t> (std::max (1.0, orva::getRateFactor (sampleRate))); }

    int wrap (int index) const noexcept                         { return index & static_cast<int> (delayed.size() - 1); }
    const Frame& getDelayed (int numFrames) const noexcept      { return delayed[static_cast<size_t> (wrap (writeIndex - numFrames))]; }

    /** Its time constant is the time for 99 % of a step. */
    static EnvelopeDetector makeFastEnvelope (double milliseconds) { return EnvelopeDetector (milliseconds, 44100.0, 0.01); }

    AttRelEnvelope detectors { makeFastEnvelope (1.0), makeFastEnvelope (10.0) };
    GlidingSetting linearThreshold { 1.0 };
    double threshold = 0.0, envelope = 1.0, gain = 1.0;
    int latency = 44, peakHold = 44, previousHold = 44, fadeLeft = 0, writeIndex = 0;
    bool isFresh = true;
    std::vector<Frame> delayed = std::vector<Frame> (getLengthAt (44100.0));
    SlidingMaximum peaks { delayed.size() };
};

} // namespace chunkware_simple
