#pragma once

#include "dsp/dynamics/EnvelopeDetector.h"

#include <utility>

namespace chunkware_simple
{

/** Turns a stereo signal down by a part of what it is above a threshold. */
class SimpleComp : public AttRelEnvelope
{
public:
    SimpleComp() : AttRelEnvelope (EnvelopeDetector (10.0), EnvelopeDetector (100.0)) {}

    void setThresh (double decibels) noexcept   { threshold.set (decibels); }
    double getThresh() const noexcept           { return threshold.getTarget(); }

    /** The slope above the threshold, which is 1 / ratio: 0.25 for 4:1. */
    void setRatio (double newSlope) noexcept    { slope.set (newSlope); }
    double getRatio() const noexcept            { return slope.getTarget(); }

    void initRuntime() noexcept                 { gain = 1.0; isFresh = true; }

    void process (double& left, double& right) noexcept
    {
        if (std::exchange (isFresh, false))
        {
            threshold.jump();
            slope.jump();
            envelope = threshold.getCurrent();
        }

        const auto limit = threshold.next (getSampleRate());
        const auto level = 8.685889638065037 * std::log (std::max (std::abs (left), std::abs (right)) + DC_OFFSET);

        envelope = std::max (limit, next (std::max (limit, level) + DC_OFFSET, envelope));
        gain = decibelsToGain ((envelope - limit) * (slope.next (getSampleRate()) - 1.0));
        left *= gain;
        right *= gain;
    }

    double getCurrentGain() const noexcept      { return gain; }

    /** The gain that lets full scale stay full scale, with the settings as they glide. */
    double getMakeup() const noexcept           { return decibelsToGain ((slope.getCurrent() - 1.0) * threshold.getCurrent()); }

private:
    GlidingSetting threshold { 0.0 }, slope { 1.0 };
    double envelope = 0.0, gain = 1.0; ///< threshold and envelope in dB
    bool isFresh = true;
};

} // namespace chunkware_simple
