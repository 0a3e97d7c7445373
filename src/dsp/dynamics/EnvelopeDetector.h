#pragma once

#include <algorithm>
#include <cmath>

namespace chunkware_simple
{

/** Added to envelopes, so that they never become denormal. */
inline constexpr double DC_OFFSET = 1.0e-25;

inline double decibelsToGain (double decibels) noexcept
{
    return std::exp (decibels * 0.11512925464970228); // ln (10) / 20
}

/** Follows a value with a time constant: of a step, the remainder is left after that time. */
class EnvelopeDetector
{
public:
    explicit EnvelopeDetector (double milliseconds, double newSampleRate = 44100.0, double remainderOfStep = std::exp (-1.0))
        : sampleRate (newSampleRate), remainder (remainderOfStep)
    {
        setTc (milliseconds);
    }

    void setTc (double milliseconds) noexcept           { timeConstant = std::max (0.01, milliseconds); setCoef(); }
    double getTc() const noexcept                       { return timeConstant; }

    void setSampleRate (double newRate) noexcept        { sampleRate = newRate; setCoef(); }
    double getSampleRate() const noexcept               { return sampleRate; }

    double next (double input, double state) const noexcept     { return input + coefficient * (state - input); }

private:
    void setCoef() noexcept     { coefficient = std::pow (remainder, 1000.0 / (timeConstant * sampleRate)); }

    double sampleRate, remainder, timeConstant = 0.0, coefficient = 0.0;
};

/** A setting that glides to a new value while it sounds, with a time constant of 5 ms. */
class GlidingSetting
{
public:
    explicit GlidingSetting (double initial) noexcept : current (initial), target (initial) {}

    void set (double newTarget) noexcept    { target = newTarget; }
    double getTarget() const noexcept       { return target; }
    double getCurrent() const noexcept      { return current; }
    void jump() noexcept                    { current = target; }

    double next (double sampleRate) noexcept
    {
        if (current != target)
        {
            const auto step = (target - current) * std::min (1.0, 200.0 / sampleRate);
            current = std::abs (step) > 1.0e-9 ? current + step : target;
        }

        return current;
    }

private:
    double current, target;
};

/** A detector for rising and one for falling values. */
class AttRelEnvelope
{
public:
    AttRelEnvelope (EnvelopeDetector attackDetector, EnvelopeDetector releaseDetector) : attack (attackDetector), release (releaseDetector) {}

    void setAttack (double milliseconds) noexcept       { attack.setTc (milliseconds); }
    double getAttack() const noexcept                   { return attack.getTc(); }

    void setRelease (double milliseconds) noexcept      { release.setTc (milliseconds); }
    double getRelease() const noexcept                  { return release.getTc(); }

    void setSampleRate (double newRate) noexcept        { attack.setSampleRate (newRate); release.setSampleRate (newRate); }
    double getSampleRate() const noexcept               { return attack.getSampleRate(); }

    double next (double input, double state) const noexcept     { return (input > state ? attack : release).next (input, state); }

private:
    EnvelopeDetector attack, release;
};

} // namespace chunkware_simple
