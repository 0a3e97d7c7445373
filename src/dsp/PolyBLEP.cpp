#include "dsp/PolyBLEP.h"

namespace mf
{

namespace
{
    constexpr auto pi = juce::MathConstants<double>::pi, twoPi = juce::MathConstants<double>::twoPi;

    /** The fraction of a phase that may have passed 1 a few times. */
    double wrap (double phase) noexcept    { return phase - static_cast<double> (static_cast<int> (phase)); }

    double square (double x) noexcept      { return x * x; }
    double cube (double x) noexcept        { return x * x * x; }

    /** The correction that makes a step of 2 at phase 0 smooth. */
    double step (double phase, double increment) noexcept
    {
        if (phase < increment)
            return -square (phase / increment - 1.0);

        if (phase > 1.0 - increment)
            return square ((phase - 1.0) / increment + 1.0);

        return 0.0;
    }

    /** The same for a bend. */
    double bend (double phase, double increment) noexcept
    {
        if (phase < increment)
            return cube (phase / increment - 1.0) / -3.0;

        if (phase > 1.0 - increment)
            return cube ((phase - 1.0) / increment + 1.0) / 3.0;

        return 0.0;
    }

    double sign (double phase) noexcept            { return phase < 0.5 ? 1.0 : -1.0; }
    double plainTriangle (double phase) noexcept   { return phase < 0.25 ? 4.0 * phase : phase < 0.75 ? 2.0 - 4.0 * phase : 4.0 * phase - 4.0; }

    double triangle (double t, double d) noexcept
    {
        return plainTriangle (t) + 4.0 * d * (bend (wrap (t + 0.25), d) - bend (wrap (t + 0.75), d));
    }

    double pulse (double t, double d, double width) noexcept
    {
        return (t < width ? 2.0 - 2.0 * width : -2.0 * width) + step (t, d) - step (wrap (1.0 + t - width), d);
    }

    double skewedTriangle (double t, double d, double width) noexcept
    {
        auto x = 2.0 * t;

        if (x >= 2.0 - width)
            x = (x - 2.0) / width;
        else if (x >= width)
            x = 1.0 - (x - width) / (1.0 - width);
        else
            x /= width;

        return x + d / (width - width * width) * (bend (wrap (t + 0.5 * width), d) - bend (wrap (1.0 + t - 0.5 * width), d));
    }

    double steppedSquare (double t, double d, double width) noexcept
    {
        const auto shift = (width - 0.5) * 0.25, distance = (1.0 - width) * 0.5;
        const auto t1 = wrap (0.875 + t + shift), t2 = wrap (t + 0.375 + shift);
        const auto t3 = wrap (t1 + distance), t4 = wrap (distance + t2);
        return 0.5 * (sign (t1) + step (t1, d) - step (t2, d) + sign (t3) + step (t3, d) - step (t4, d));
    }

    double halfRectifiedSine (double t, double d) noexcept
    {
        return (t < 0.5 ? 2.0 * std::sin (twoPi * t) - 2.0 / pi : -2.0 / pi) + twoPi * d * (bend (t, d) + bend (wrap (t + 0.5), d));
    }

    double fullRectifiedSine (double t, double d) noexcept
    {
        const auto t1 = wrap (t + 0.25);
        return 2.0 * std::sin (pi * t1) - 4.0 / pi + twoPi * d * bend (t1, d);
    }

    double triangularPulse (double t, double d, double width) noexcept
    {
        const auto t1 = wrap (0.75 + t + 0.5 * width);

        if (! (width > 0.0))
            return 0.0;

        const auto x = t1 >= width ? 0.0 : t1 < 0.5 * width ? 4.0 * t1 / width : 4.0 - 4.0 * t1 / width;
        return x - width + 2.0 * d / width * (bend (t1, d) - 2.0 * bend (wrap (1.0 + t1 - 0.5 * width), d) + bend (wrap (1.0 + t1 - width), d));
    }

    /** A triangle of that height, cut at 1. */
    double trapezoid (double t, double d, double height, double firstCorner, double secondCorner) noexcept
    {
        const auto t1 = wrap (t + firstCorner), t2 = wrap (t1 + 0.5), t3 = wrap (t + secondCorner), t4 = wrap (t3 + 0.5);
        return juce::jlimit (-1.0, 1.0, height * plainTriangle (t)) + 2.0 * d * height * (bend (t1, d) - bend (t2, d) + bend (t3, d) - bend (t4, d));
    }
}

void PolyBLEP::render (float* output, int numSamples, Phases phases, Waveform waveform, double width) noexcept
{
    const auto fill = [=] (auto&& getValue)
    {
        for (int i = 0; i < numSamples; ++i)
            output[i] = static_cast<float> (getValue (phases.positions[i], phases.increments[i]));
    };

    switch (waveform)
    {
        case Sine:              return fill ([this] (double t, double)     { return sineTable->get (t * orva::SineTable::size); });
        case Cosine:            return fill ([this] (double t, double)     { return sineTable->get ((t + 0.25) * orva::SineTable::size); });
        case Triangle:          return fill ([] (double t, double d)       { return triangle (t, d); });
        case Square:            return fill ([] (double t, double d)       { return sign (t) + step (t, d) - step (wrap (t + 0.5), d); });
        case Pulse:             return fill ([=] (double t, double d)      { return pulse (t, d, width); });
        case Sawtooth:          return fill ([] (double t, double d)       { const auto u = wrap (t + 0.5); return 2.0 * u - 1.0 - step (u, d); });
        case Ramp:              return fill ([] (double t, double d)       { return 1.0 - 2.0 * t + step (t, d); });
        case SkewedTriangle:    return fill ([w = juce::jlimit (0.0001, 0.9999, width)] (double t, double d)   { return skewedTriangle (t, d, w); });
        case SteppedSquare:     return fill ([=] (double t, double d)      { return steppedSquare (t, d, width); });
        case HalfRectifiedSine: return fill ([] (double t, double d)       { return halfRectifiedSine (t, d); });
        case FullRectifiedSine: return fill ([] (double t, double d)       { return fullRectifiedSine (t, d); });
        case TriangularPulse:   return fill ([=] (double t, double d)      { return triangularPulse (t, d, width); });
        case FixedTrapezoid:    return fill ([] (double t, double d)       { return trapezoid (t, d, 2.0, 0.125, 0.375); });
        case WhiteNoise:        return fill ([this] (double, double)       { return 2.0f * noise.nextFloat() - 1.0f; });

        case VariableTrapezoid:
        {
            const auto w = juce::jmin (width, 0.9999);
            return fill ([=] (double t, double d) { return trapezoid (t, d, 1.0 / (1.0 - w), 0.25 - 0.25 * w, 0.25 + 0.25 * w); });
        }
    }
}

} // namespace mf
