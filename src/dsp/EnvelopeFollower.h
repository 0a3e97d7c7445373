#pragma once

#include <cmath>

namespace orva
{

/** Ways to follow the level of a signal. */
struct EnvelopeFollower
{
    /** Goes 99 % of a step up in one time and down in another, in milliseconds; 0 jumps. */
    class AttackRelease
    {
    public:
        void setSampleRate (double newRate) noexcept      { sampleRate = newRate; updateCoefficients(); }
        void setAttack (double milliseconds) noexcept     { attack = milliseconds; updateCoefficients(); }
        void setRelease (double milliseconds) noexcept    { release = milliseconds; updateCoefficients(); }

        void reset() noexcept                             { envelope = 0.0; }

        /** Takes the level of the next sample, which isn't below 0. */
        float next (float level) noexcept
        {
            const double input = level;
            envelope = input + (input > envelope ? attackCoefficient : releaseCoefficient) * (envelope - input);
            return static_cast<float> (envelope);
        }

        /** An input that was no number or infinite would stay for ever: call this once a block. */
        void forgetInvalidInput() noexcept
        {
            if (! std::isfinite (envelope))
                envelope = 0.0;
        }

    private:
        double getCoefficient (double milliseconds) const noexcept
        {
            return milliseconds > 0.0 ? std::pow (0.01, 1000.0 / (sampleRate * milliseconds)) : 0.0;
        }

        void updateCoefficients() noexcept
        {
            attackCoefficient = getCoefficient (attack);
            releaseCoefficient = getCoefficient (release);
        }

        double sampleRate = 44100.0, attack = 20.0, release = 50.0, envelope = 0.0;
        double attackCoefficient = getCoefficient (attack), releaseCoefficient = getCoefficient (release);
    };
};

} // namespace orva
