/*
 * Multiplies each channel by a window, transforms it and writes the result back over the samples.
 * prepareToPlay fixes the size and rebuild() makes one engine per channel, the buffers for the
 * bins and the window table; all of them have to match size. The real and imaginary buffers are
 * shared by the channels, so each spectrum is written out before the next transform. Changing the
 * engine type or the channel count rebuilds everything, while the window type only refills its
 * table.
 */
#pragma once

#include <vector>
#include "dsp/fft/AudioFFT.h"
#include "scripting/dsp/core/CoreModule.h"

namespace orva::ScriptingDsp
{

/** "fft": replaces each block by its spectrum. The block has to be as long as the next power of two of the size that it was prepared
    for. */
class FFT : public CoreModule
{
public:
    // The first six values are parameter indices, the rest are values for two of them. The order
    // has to match names, because a constant's value is its position there: Magnitude is 7 for
    // scripts.
    enum Constant
    {
        ImplementationType = 0,
        Domain,
        Window,
        Inverse,
        Normalise,
        NumChannels,
        numParameters,

        // Takes the same number as numParameters, so that the values follow the last index without
        // a gap.
        Raw = numParameters,        // values of Domain
        Magnitude,
        Phase,

        Rectangle,                  // and of Window
        Hann,
        BlackmanHarris,
        FlatTop,
        numConstants
    };

    FFT() : CoreModule (numParameters, names)       { rebuild(); }

    void prepareToPlay (double, int samplesPerBlock) override
    {
        // 500 samples give a size of 512, and 512 stays 512.
        size = juce::nextPowerOfTwo (juce::jlimit (1, maxSize, samplesPerBlock));
        rebuild();
    }

    void processBlock (float** data, int channels, int numSamples) override
    {
        // The buffers hold exactly size values, so nothing else may get past this line. Before
        // prepareToPlay size is -1 and each block throws.
        if (channels != static_cast<int> (engines.size()) || numSamples != size)
            throw juce::String ("config mismatch for FFT");

        for (size_t i = 0; i < engines.size(); ++i)
        {
            // The block itself is the work buffer, so the dry signal is gone after this.
            juce::FloatVectorOperations::multiply (data[i], window.data(), size);
            engines[i]->fft (data[i], real.data(), imaginary.data());
            writeSpectrum (data[i]);
        }
    }

    float getParameter (int index) const override
    {
        switch (index)
        {
            case ImplementationType:    return static_cast<float> (implementation);
            case Domain:                return static_cast<float> (domain);
            case Window:                return static_cast<float> (windowType);
            case Inverse:               return fromBool (inverse);
            case NumChannels:           return static_cast<float> (engines.size());
            default:                    return 0.0f;
        }
    }

    void setParameter (int index, float newValue) override
    {
        // Limited before the conversion, since a float outside the range of int has no defined
        // result.
        const auto number = static_cast<int> (juce::jlimit (-1000.0f, 1000.0f, newValue));

        switch (index)
        {
            case ImplementationType:    implementation = number; rebuild(); break;
            case Domain:                domain = number; break;
            case Window:                windowType = number; fillWindow(); break;
            case Inverse:               inverse = newValue > 0.5f; break;
            // The next block must come with exactly this many channels, or processBlock throws.
            case NumChannels:           channelCount = juce::jlimit (1, 8, number); rebuild(); break;
            default:                    break;
        }
    }

    bool getConstant (int index, int& value) const noexcept override
    {
        value = index;
        return index < numConstants;
    }

private:
    static constexpr int maxSize = 1 << 20;
    static constexpr const char* names[] { "ImplementationType", "Domain", "Window", "Inverse", "Normalise", "NumChannels", "Raw", "Magnitude",
                                           "Phase", "Rectangle", "Hann", "BlackmanHarris", "FlatTop" };

    void rebuild()
    {
        engines.clear();

        for (int i = 0; i < channelCount; ++i)
        {
            engines.push_back (audiofft::createFFT (static_cast<unsigned int> (implementation)));

            // The engines made by the constructor have no size yet; prepareToPlay makes new ones
            // and initialises them.
            if (size > 0)
                engines.back()->init (static_cast<size_t> (size));
        }

        // A real transform has size / 2 + 1 distinct bins, 257 for 512 samples.
        const auto numBins = audiofft::getComplexSize (static_cast<size_t> (juce::jmax (0, size)));
        real.assign (numBins, 0.0f);
        imaginary.assign (numBins, 0.0f);
        fillWindow();
    }

    void fillWindow()
    {
        window.resize (static_cast<size_t> (juce::jmax (0, size)));

        // Symmetrical, with both ends included: Hann at size 4 is 0, 0.75, 0.75, 0. A single
        // sample gets 1, as size - 1 would be a zero divisor.
        for (size_t i = 0; i < window.size(); ++i)
            window[i] = size > 1 ? getWindowValue (-std::cos (juce::MathConstants<double>::twoPi * static_cast<double> (i) / (size - 1))) : 1.0f;
    }

    /** From -1 at the ends to 1 in the middle. */
    float getWindowValue (double m) const noexcept
    {
        switch (windowType)
        {
            case Hann:              return static_cast<float> (0.5 * m + 0.5);
            // The same as 0.42 + 0.5 m + 0.08 cos 2x, since cos 2x is 2 m * m - 1. It runs from 0
            // to 1.
            case BlackmanHarris:    return static_cast<float> (0.16 * m * m + 0.5 * m + 0.34);
            // Ends near 0 and peaks at 1, but dips below zero between them: -0.0555 at m = 0.
            case FlatTop:           return static_cast<float> ((((0.0555 * m + 0.3344) * m + 0.5005) * m + 0.1651) * m - 0.0555);
            default:                return 1.0f;
        }
    }

    void writeSpectrum (float* samples) const noexcept
    {
        // Half the bins fill the block when stored as pairs, so the last bin, at half the sample
        // rate, is left out.
        const auto half = static_cast<size_t> (size / 2);

        if (domain == Raw)
        {
            for (size_t i = 0; i < half; ++i)
            {
                samples[2 * i] = real[i];
                samples[2 * i + 1] = imaginary[i];
            }
        }
        else if (domain == Magnitude)
        {
            // Dividing by half undoes the growth with size: a full-scale sine exactly on a bin
            // reads about 1 with the rectangular window.
            for (size_t i = 0; i < half; ++i)
                samples[i] = std::sqrt (real[i] * real[i] + imaginary[i] * imaginary[i]) / static_cast<float> (half);

            // Magnitudes need only half of the block; the rest would still hold windowed samples.
            std::fill_n (samples + half, half, 0.0f);
        }
    }

    int size = -1, channelCount = 1, implementation = 0, domain = Magnitude, windowType = Rectangle;
    bool inverse = false;       // scripts may set it, but it changes nothing
    std::vector<std::unique_ptr<audiofft::detail::AudioFFTImpl>> engines;
    std::vector<float> real, imaginary, window;
};

} // namespace orva::ScriptingDsp
