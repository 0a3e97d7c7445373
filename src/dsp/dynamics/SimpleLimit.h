#pragma once

#include "dsp/dynamics/EnvelopeDetector.h"
#include "dsp/dynamics/SlidingMaximum.h"

#include <array>

namespace chunkware_simple
{

/** Keeps a stereo signal below a threshold. It delays the signal by its attack time, to be down before a peak comes. */
class SimpleLimit
{
public:
    void setThresh (double decibels) noexcept           { threshold = decibels; linearThreshold = decibelsToGain (decibels); }
    double getThresh() const noexcept                   { return threshold; }

    /** Also sets the latency. Call it again after a change of the sample rate, or the latency stays what it was. */
    void setAttack (double milliseconds) noexcept
    {
        milliseconds = std::max (0.02, milliseconds);
        peakHold = static_cast<int> (std::min<double> (mask, 0.001 * milliseconds * getSampleRate()));
        detectors.setAttack (milliseconds);
    }

    double getAttack() const noexcept                   { return detectors.getAttack(); }

    void setRelease (double milliseconds) noexcept      { detectors.setRelease (milliseconds); }
    double getRelease() const noexcept                  { return detectors.getRelease(); }

    /** In samples. */
    int getLatency() const noexcept                     { return peakHold; }

    void setSampleRate (double newRate) noexcept        { detectors.setSampleRate (newRate); }
    double getSampleRate() const noexcept               { return detectors.getSampleRate(); }

    void initRuntime() noexcept
    {
        peaks.reset();
        envelope = linearThreshold;
        writeIndex = 0;
        delayed.fill ({});
    }

    void process (double& left, double& right) noexcept
    {
        // A peak holds the gain down until it has come out.
        const auto key = std::max (linearThreshold, std::max (std::abs (left), std::abs (right)));
        envelope = detectors.next (peaks.next (key, static_cast<unsigned> (peakHold + 1)), envelope);
        gain = linearThreshold / envelope;

        delayed[static_cast<size_t> (writeIndex)] = { left, right };
        const auto& frame = delayed[static_cast<size_t> ((writeIndex - peakHold) & mask)];
        writeIndex = (writeIndex + 1) & mask;

        left = frame.left * gain;
        right = frame.right * gain;
    }

    double getCurrentGain() const noexcept              { return gain; }

private:
    struct Frame
    {
        double left = 0.0, right = 0.0;
    };

    static constexpr int mask = 4095;

    /** Its time constant is the time for 99 % of a step. */
    static EnvelopeDetector makeFastEnvelope (double milliseconds) { return EnvelopeDetector (milliseconds, 44100.0, 0.01); }

    AttRelEnvelope detectors { makeFastEnvelope (1.0), makeFastEnvelope (10.0) };
    double threshold = 0.0, linearThreshold = 1.0, envelope = 1.0, gain = 1.0;
    int peakHold = 44, writeIndex = 0;
    SlidingMaximum peaks;
    std::array<Frame, mask + 1> delayed {};
};

} // namespace chunkware_simple
