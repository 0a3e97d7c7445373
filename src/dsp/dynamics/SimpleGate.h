#pragma once

#include "dsp/dynamics/EnvelopeDetector.h"

namespace chunkware_simple
{

/** Lets a stereo signal through while it is louder than a threshold. */
class SimpleGate : public AttRelEnvelope
{
public:
    SimpleGate() : AttRelEnvelope (EnvelopeDetector (1.0), EnvelopeDetector (100.0)) {}

    void setThresh (double decibels) noexcept   { threshold = decibels; linearThreshold = decibelsToGain (decibels); }
    double getThresh() const noexcept           { return threshold; }

    /** Closes the gate. */
    void initRuntime() noexcept                 { envelope = DC_OFFSET; gain = 0.0; }

    void process (double& left, double& right) noexcept
    {
        const auto isOpen = std::max (std::abs (left), std::abs (right)) > linearThreshold;

        envelope = next ((isOpen ? 1.0 : 0.0) + DC_OFFSET, envelope);
        gain = envelope - DC_OFFSET;
        left *= gain;
        right *= gain;
    }

    double getCurrentGain() const noexcept      { return gain; }

private:
    double threshold = 0.0, linearThreshold = 1.0, envelope = DC_OFFSET, gain = 0.0;
};

} // namespace chunkware_simple
