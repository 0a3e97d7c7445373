#include "dsp/fft/RealFft.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace orva
{
template <typename Precision>
void RealFft<Precision>::prepare (size_t numSamples)
{
    if (numSamples == size)
        return;

    const bool usable = numSamples >= 2 && (numSamples & (numSamples - 1)) == 0;

    size = numSamples;
    half = usable ? numSamples / 2 : 0;

    cosine.assign (half * 2, 0);
    sine.assign (half * 2, 0);
    work.assign (half * 4, 0);
    first  = { work.data(), work.data() + half };
    second = { work.data() + half * 2, work.data() + half * 3 };

    for (size_t k = 0; k < half * 2; ++k)
    {
        const auto angle = -2.0 * std::numbers::pi * double (k) / double (size);
        cosine[k] = Precision (std::cos (angle));
        sine[k]   = Precision (std::sin (angle));
    }
}

/** Even samples become the real part and odd ones the imaginary part of a complex signal of half the length; its
    spectrum is then taken apart into those of the even and odd samples. */
template <typename Precision>
void RealFft<Precision>::forward (const float* samples, float* re, float* im) noexcept
{
    if (half == 0)
    {
        std::fill_n (re, size / 2 + 1, 0.0f);
        std::fill_n (im, size / 2 + 1, 0.0f);
        return;
    }

    for (size_t k = 0; k < half; ++k)
    {
        first.re[k] = samples[2 * k];
        first.im[k] = samples[2 * k + 1];
    }

    const auto z = transform (first, second);

    re[0]    = float (z.re[0] + z.im[0]);
    re[half] = float (z.re[0] - z.im[0]);
    im[0] = im[half] = 0.0f;

    for (size_t k = 1; k < half; ++k)
    {
        const auto mirror = half - k;
        const auto evenRe = (z.re[k] + z.re[mirror]) / 2, evenIm = (z.im[k] - z.im[mirror]) / 2;
        const auto oddRe  = (z.re[k] - z.re[mirror]) / 2, oddIm  = (z.im[k] + z.im[mirror]) / 2;

        re[k] = float (evenRe + cosine[k] * oddIm + sine[k] * oddRe);
        im[k] = float (evenIm - cosine[k] * oddRe + sine[k] * oddIm);
    }
}

template <typename Precision>
void RealFft<Precision>::inverse (float* samples, const float* re, const float* im) noexcept
{
    if (half == 0)
    {
        std::fill_n (samples, size, 0.0f);
        return;
    }

    const auto scale = Precision (0.5) / Precision (half);

    first.re[0] = (Precision (re[0]) + re[half]) * scale;
    first.im[0] = (Precision (re[0]) - re[half]) * scale;

    for (size_t k = 1; k < half; ++k)
    {
        const auto mirror = half - k;
        const auto evenRe = Precision (re[k]) + re[mirror], evenIm = Precision (im[k]) - im[mirror];
        const auto oddRe  = Precision (re[k]) - re[mirror], oddIm  = Precision (im[k]) + im[mirror];

        first.re[k] = (evenRe - cosine[k] * oddIm + sine[k] * oddRe) * scale;
        first.im[k] = (evenIm + cosine[k] * oddRe + sine[k] * oddIm) * scale;
    }

    // With real and imaginary parts exchanged on both sides, the forward transform is the inverse one.
    const auto z = transform ({ first.im, first.re }, { second.im, second.re });

    for (size_t k = 0; k < half; ++k)
    {
        samples[2 * k]     = float (z.im[k]);
        samples[2 * k + 1] = float (z.re[k]);
    }
}

/** Self-sorting complex transform of `half` values: each pass goes from one buffer to the other. Returns the one that
    holds the result. */
template <typename Precision>
typename RealFft<Precision>::Split RealFft<Precision>::transform (Split source, Split target) const noexcept
{
    size_t length = half, stride = 1;

    for (; length >= 4; length /= 4, stride *= 4)
    {
        radix4Pass (source, target, length, stride);
        std::swap (source, target);
    }

    if (length == 2)
    {
        for (size_t q = 0; q < stride; ++q)
        {
            target.re[q] = source.re[q] + source.re[q + stride];
            target.im[q] = source.im[q] + source.im[q + stride];
            target.re[q + stride] = source.re[q] - source.re[q + stride];
            target.im[q + stride] = source.im[q] - source.im[q + stride];
        }

        std::swap (source, target);
    }

    return source;
}

template <typename Precision>
void RealFft<Precision>::radix4Pass (Split source, Split target, size_t length, size_t stride) const noexcept
{
    const auto quarter = stride * length / 4;

    for (size_t p = 0; p < length / 4; ++p)
    {
        const auto turn = 2 * p * stride;
        const auto c1 = cosine[turn], c2 = cosine[2 * turn], c3 = cosine[3 * turn];
        const auto s1 = sine[turn],   s2 = sine[2 * turn],   s3 = sine[3 * turn];

        const auto* __restrict inRe = source.re + stride * p;
        const auto* __restrict inIm = source.im + stride * p;
        auto* __restrict outRe = target.re + stride * 4 * p;
        auto* __restrict outIm = target.im + stride * 4 * p;

        for (size_t q = 0; q < stride; ++q)
        {
            const auto aRe = inRe[q],               aIm = inIm[q];
            const auto bRe = inRe[q + quarter],     bIm = inIm[q + quarter];
            const auto cRe = inRe[q + 2 * quarter], cIm = inIm[q + 2 * quarter];
            const auto dRe = inRe[q + 3 * quarter], dIm = inIm[q + 3 * quarter];

            const auto sumRe = aRe + cRe - bRe - dRe,  sumIm = aIm + cIm - bIm - dIm;
            const auto downRe = aRe - cRe + bIm - dIm, downIm = aIm - cIm - bRe + dRe;
            const auto upRe = aRe - cRe - bIm + dIm,   upIm = aIm - cIm + bRe - dRe;

            outRe[q] = aRe + cRe + bRe + dRe;
            outIm[q] = aIm + cIm + bIm + dIm;
            outRe[q + stride] = downRe * c1 - downIm * s1;
            outIm[q + stride] = downRe * s1 + downIm * c1;
            outRe[q + 2 * stride] = sumRe * c2 - sumIm * s2;
            outIm[q + 2 * stride] = sumRe * s2 + sumIm * c2;
            outRe[q + 3 * stride] = upRe * c3 - upIm * s3;
            outIm[q + 3 * stride] = upRe * s3 + upIm * c3;
        }
    }
}

template class RealFft<float>;
template class RealFft<double>;
}
