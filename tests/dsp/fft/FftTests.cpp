#include "dsp/fft/AudioFFT.h"
#include "dsp/fft/IppFftSetup.h"

#include <doctest/doctest.h>
#include <juce_core/juce_core.h>

#include <cmath>
#include <complex>
#include <numbers>

namespace
{
std::vector<float> makeNoise (size_t size)
{
    juce::Random random (int (size) + 7);
    std::vector<float> noise (size);

    for (auto& sample : noise)
        sample = random.nextFloat() * 2.0f - 1.0f;

    return noise;
}

struct Spectrum
{
    explicit Spectrum (size_t size) : re (audiofft::getComplexSize (size), 9.0f), im (re) {}
    std::vector<float> re, im;
};
}

TEST_CASE ("fft: spectra equal the direct sum, and the inverse returns the samples")
{
    for (unsigned int typeCode : { 0u, 2u, 3u, 9u })
    {
        const auto fft = audiofft::createFFT (typeCode);
        CHECK ((dynamic_cast<audiofft::IPP_FFT*> (fft.get()) != nullptr) == (typeCode <= 2));

        for (size_t size = 2; size <= 65536; size *= 2)
        {
            CAPTURE (typeCode);
            CAPTURE (size);
            const auto input = makeNoise (size);
            Spectrum spectrum (size);
            fft->init (size);
            fft->fft (input.data(), spectrum.re.data(), spectrum.im.data());

            double worst = 0.0;

            for (size_t bin = 0; bin <= size / 2; bin += juce::jmax (size_t (1), size / 32))
            {
                std::complex<double> sum;

                for (size_t i = 0; i < size; ++i)
                    sum += double (input[i]) * std::polar (1.0, -2.0 * std::numbers::pi * double (bin * i % size) / double (size));

                worst = juce::jmax (worst, std::abs (sum - std::complex<double> (spectrum.re[bin], spectrum.im[bin])));
            }

            CHECK (worst < 2.0e-6 * std::sqrt (double (size)) * std::log2 (double (size) * 2));
            CHECK (spectrum.im.front() == 0.0f);
            CHECK (spectrum.im.back() == 0.0f);

            std::vector<float> output (size);
            fft->ifft (output.data(), spectrum.re.data(), spectrum.im.data());
            float difference = 0.0f;

            for (size_t i = 0; i < size; ++i)
                difference = juce::jmax (difference, std::abs (output[i] - input[i]));

            CHECK (difference < 3.0e-6f);
        }
    }
}

TEST_CASE ("fft: a size that is no power of two gives zeros")
{
    const auto fft = audiofft::createFFT (0);
    auto samples = makeNoise (12);
    Spectrum spectrum (12);
    fft->init (12);
    fft->fft (samples.data(), spectrum.re.data(), spectrum.im.data());
    CHECK (spectrum.re == std::vector<float> (7, 0.0f));
    CHECK (spectrum.im == std::vector<float> (7, 0.0f));

    fft->ifft (samples.data(), spectrum.re.data(), spectrum.im.data());
    CHECK (samples == std::vector<float> (12, 0.0f));
}

TEST_CASE ("fft: the set-up holds the real single-precision transforms of orders 1 to 15")
{
    using Type = audiofft::IppFftSetup::DataType;
    audiofft::IppFftSetup setup;

    for (auto type : { Type::complexSingle, Type::complexDouble, Type::realSingle, Type::realDouble })
        for (int order = -1; order <= 16; ++order)
        {
            const auto* transform = setup.get (type, order);
            REQUIRE ((transform != nullptr) == (type == Type::realSingle && order >= 1 && order <= 15));
            CHECK ((transform == nullptr || transform->getSize() == size_t (1) << order));
        }
}
