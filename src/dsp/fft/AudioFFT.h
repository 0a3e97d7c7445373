#pragma once

#include "dsp/fft/RealFft.h"

#include <memory>

namespace audiofft
{
namespace detail
{
/** The Fourier transform of convolvers and scripts. Spectra are split, with size / 2 + 1 values in `re` and in `im`.
    Only `init` allocates; size 0 frees the memory. */
class AudioFFTImpl
{
public:
    virtual ~AudioFFTImpl() = default;

    virtual void init (size_t size) = 0;
    virtual void fft (const float* data, float* re, float* im) = 0;
    virtual void ifft (float* data, const float* re, const float* im) = 0;
};

template <typename Precision>
class RealFftBackEnd : public AudioFFTImpl
{
public:
    void init (size_t size) override                                     { transform.prepare (size); }
    void fft (const float* data, float* re, float* im) override          { transform.forward (data, re, im); }
    void ifft (float* data, const float* re, const float* im) override   { transform.inverse (data, re, im); }

private:
    orva::RealFft<Precision> transform;
};
}

/** Single precision: the fast one. */
class IPP_FFT final : public detail::RealFftBackEnd<float> {};

/** Double precision inside. */
class OouraFFT final : public detail::RealFftBackEnd<double> {};

/** The stored type codes: 0 to 2 are single precision, all others double. */
inline std::unique_ptr<detail::AudioFFTImpl> createFFT (unsigned int typeCode)
{
    if (typeCode <= 2)
        return std::make_unique<IPP_FFT>();

    return std::make_unique<OouraFFT>();
}

/** Complex size of a real transform: the length of `re` and of `im`. */
constexpr size_t getComplexSize (size_t size) noexcept    { return size / 2 + 1; }
}
