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
            heard = softest;
        }

        const auto previousLimit = threshold.getCurrent(), limit = threshold.next (getSampleRate());
        const auto level = 8.685889638065037 * std::log (std::max (std::abs (left), std::abs (right)) + DC_OFFSET);

        heard = next (std::max (softest, level), heard);

        // The envelope falls with the threshold, but not below what is heard: soft sound stays as it is, and loud sound is turned down at once.
        if (limit < previousLimit)
            envelope = std::max (envelope + limit - previousLimit, std::min (envelope, heard));

        envelope = std::max (limit, next (std::max (limit, level) + DC_OFFSET, envelope));
        gain = decibelsToGain ((envelope - limit) * (slope.next (getSampleRate()) - 1.0));
        left *= gain;
        right *= gain;
    }

    double getCurrentGain() const noexcept      { return gain; }

    /** The gain that lets full scale stay full scale, with the settings as they glide. */
    double getMakeup() const noexcept           { return decibelsToGain ((slope.getCurrent() - 1.0) * threshold.getCurrent()); }

private:
    static constexpr double softest = -100.0;

    GlidingSetting threshold { 0.0 }, slope { 1.0 };
    double envelope = 0.0, heard = softest, gain = 1.0; ///< all but slope and gain in dB; the envelope is never below the threshold
    bool isFresh = true;
};

} // namespace chunkware_simple
