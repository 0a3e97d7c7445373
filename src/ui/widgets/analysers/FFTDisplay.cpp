#include "ui/widgets/analysers/FFTDisplay.h"

#include <bit>

namespace orva
{

static constexpr float lowestFrequency = 10.0f;

void FFTDisplay::setWindow (Window newWindow)
{
    window = newWindow;
    fillWindow();
}

/** All of them are sums of cosines. */
void FFTDisplay::fillWindow()
{
    static constexpr double factors[][5] { { 0.35875, -0.48829, 0.14128, -0.01168, 0.0 },
                                           { 0.5, -0.5, 0.0, 0.0, 0.0 },
                                           { 0.21557895, -0.41663158, 0.277263158, -0.083578947, 0.006947368 },
                                           { 1.0, 0.0, 0.0, 0.0, 0.0 } };

    const auto& f = factors[(int) window - 1];
    const auto step = juce::MathConstants<double>::twoPi / (double) juce::jmax ((size_t) 1, windowValues.size() - 1);

    for (size_t i = 0; i < windowValues.size(); ++i)
    {
        auto sum = 0.0;

        for (int k = 0; k < 5; ++k)
            sum += f[k] * std::cos (k * step * (double) i);

        windowValues[i] = (float) sum;
    }
}

float FFTDisplay::getX (float hertz, float lowest, float highest) const
{
    return frequencyToX != nullptr ? frequencyToX (hertz) : (float) getWidth() * std::log (hertz / lowest) / std::log (highest / lowest);
}

/** The points depend only on the size of the signal, its rate and the width. */
void FFTDisplay::prepare (int numSamples, double sampleRate)
{
    constexpr int fewestBins = 3;

    if (numSamples == (int) samples.size() && sampleRate == preparedRate && getWidth() == preparedWidth)
        return;

    if (numSamples != (int) samples.size())
    {
        const auto numBins = (size_t) numSamples / 2 + 1;
        fft.prepare ((size_t) numSamples);
        samples.resize ((size_t) numSamples);
        windowValues.resize ((size_t) numSamples);
        real.resize (numBins);
        imaginary.resize (numBins);
        fillWindow();
    }

    preparedRate = sampleRate;
    preparedWidth = getWidth();
    points.clear();
    decadeLines.clear();

    const auto binWidth = (float) (sampleRate / numSamples), highest = (float) sampleRate * 0.5f;
    const auto firstBin = juce::jmax (1, (int) std::ceil (lowestFrequency / binWidth));

    for (int bin = firstBin, start = bin; bin < numSamples / 2; ++bin)
    {
        const auto x = getX ((float) bin * binWidth, lowestFrequency, highest);

        if (bin + 1 - start >= fewestBins && (points.empty() || x - points.back().x > 1.0f))
        {
            points.push_back ({ start, bin + 1, x, 0.0f });
            start = bin + 1;
        }
    }

    for (auto decade = 100.0f; decade < highest; decade *= 10.0f)
        decadeLines.push_back (getX (decade, lowestFrequency, highest));
}

/** The height for a power, from -90 to 0 dB. It comes from a table, because thousands of logarithms for each picture would cost more
    than all the rest: the leading bits of a number say where it stands. */
static float getLevelOfPower (float power)
{
    constexpr float lowest = 1.0e-9f, curve = 0.707f;
    constexpr int numIgnoredBits = 17;      // leaves steps of 0.05 dB

    constexpr auto first = std::bit_cast<juce::uint32> (lowest) >> numIgnoredBits;

    static const auto levels = []
    {
        std::vector<float> result ((std::bit_cast<juce::uint32> (1.0f) >> numIgnoredBits) - first);

        for (size_t i = 0; i < result.size(); ++i)
        {
            const auto middle = std::bit_cast<float> (((first + (juce::uint32) i) << numIgnoredBits) + (1u << (numIgnoredBits - 1)));
            result[i] = std::pow (juce::jmax (0.0f, std::log10 (middle) / 9.0f + 1.0f), curve);
        }

        return result;
    }();

    if (! (power > lowest))
        return 0.0f;

    const auto index = (size_t) ((std::bit_cast<juce::uint32> (power) >> numIgnoredBits) - first);
    return index < levels.size() ? levels[index] : 1.0f;
}

float FFTDisplay::getLevel (int bin) const
{
    constexpr float scale = 1.0f / 95.0f;

    const auto re = real[(size_t) bin], im = imaginary[(size_t) bin];

    if (showsPhase)
        return std::abs (std::atan2 (im, re)) / juce::MathConstants<float>::pi;

    return getLevelOfPower ((re * re + im * im) * scale * scale);
}

bool FFTDisplay::update (const juce::AudioBuffer<float>& stereo, double sampleRate)
{
    constexpr float rise = 0.6f, fall = 0.02f;
    const auto numSamples = stereo.getNumSamples();

    if (! juce::isPowerOfTwo (numSamples) || numSamples < 8)
        return false;

    prepare (numSamples, sampleRate);

    juce::FloatVectorOperations::add (samples.data(), stereo.getReadPointer (0), stereo.getReadPointer (1), numSamples);
    juce::FloatVectorOperations::multiply (samples.data(), 0.5f, numSamples);
    juce::FloatVectorOperations::multiply (samples.data(), windowValues.data(), numSamples);
    fft.forward (samples.data(), real.data(), imaginary.data());

    const auto height = (float) getHeight();
    auto hasChanged = false;

    spectrum.clear();
    spectrum.startNewSubPath (0.0f, height);

    for (auto& point : points)
    {
        auto sum = 0.0f;

        for (int bin = point.firstBin; bin < point.endBin; ++bin)
            sum += getLevel (bin);

        const auto old = point.level, risen = (1.0f - rise) * old + rise * sum / (float) (point.endBin - point.firstBin);
        point.level = risen > old ? risen : juce::jmax (0.0f, old - fall);
        hasChanged = hasChanged || point.level != old;
        spectrum.lineTo (point.x, height * (1.0f - point.level));
    }

    spectrum.lineTo ((float) getWidth(), height);
    spectrum.closeSubPath();
    return hasChanged;
}

void FFTDisplay::draw (juce::Graphics& g)
{
    g.setColour (findColour (lineColour));

    for (const auto x : decadeLines)
        g.drawVerticalLine ((int) x, 0.0f, (float) getHeight());

    g.setColour (findColour (fillColour));
    g.fillPath (spectrum);
}

} // namespace orva
