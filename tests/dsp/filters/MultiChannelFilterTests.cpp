#include "dsp/filters/FilterSubTypes.h"
#include "dsp/filters/MultiChannelFilter.h"

#include <complex>
#include <doctest/doctest.h>

using namespace orva;

namespace
{
using Complex = std::complex<double>;

constexpr double frequency = 1000.0, q = 2.0, gain = 1.5;
constexpr double butterworth = juce::MathConstants<double>::sqrt2;

template <typename T>
MultiChannelFilter<T> makeFilter (int mode, double sampleRate)
{
    MultiChannelFilter<T> filter;
    filter.setType (mode);
    filter.setFrequency (frequency);
    filter.setQ (q);
    filter.setGain (gain);
    filter.setSampleRate (sampleRate);
    return filter;
}

/** The answer of a filter to a single sample, after it has settled on silence. */
template <typename T>
std::vector<float> renderImpulse (int mode, double sampleRate)
{
    auto filter = makeFilter<T> (mode, sampleRate);
    juce::AudioBuffer<float> audio (1, static_cast<int> (sampleRate / 10.0) + 4000);
    FilterRenderData data { audio, 0, 4000 };

    audio.clear();
    audio.setSample (0, 4000, 1.0f);
    filter.processBlock (data);

    data.startSample = 4000;
    data.numSamples = audio.getNumSamples() - 4000;
    filter.processBlock (data);

    return { audio.getReadPointer (0, 4000), audio.getReadPointer (0) + audio.getNumSamples() };
}

Complex getResponse (const std::vector<float>& impulse, double radians)
{
    Complex sum, turn = 1.0;
    const auto step = std::polar (1.0, -radians);

    for (auto value : impulse)
    {
        sum += turn * static_cast<double> (value);
        turn *= step;
    }

    return sum;
}

/** Where a response is wanted: z is one sample of delay, s the analogue frequency for the bilinear transform. */
struct Point
{
    Complex z, s;
    double tuned; ///< the filter's frequency in radians a sample
};

using Formula = Complex (*) (const Point&);

struct Case
{
    const char* name;
    std::vector<float> (*render) (int mode, double sampleRate);
    int mode;
    Formula formula;
};

template <typename T>
Case check (const char* name, int mode, Formula formula)
{
    return { name, renderImpulse<T>, mode, formula };
}

Complex secondOrder (const Point& p, double damping)     { return p.s * p.s + damping * p.s + 1.0; }
double getStateVariableDamping()                         { return 1.0 - 0.99 * q * 0.1; }

/** An equaliser's response is written in A, the square root of the gain factor. */
const double a = std::sqrt (gain), rootA = std::sqrt (a);

Complex lowShelf (const Point& p)
{
    return a * (p.s * p.s + rootA / q * p.s + a) / (a * p.s * p.s + rootA / q * p.s + 1.0);
}

Complex highShelf (const Point& p)
{
    return a * (a * p.s * p.s + rootA / q * p.s + 1.0) / (p.s * p.s + rootA / q * p.s + a);
}

Complex peak (const Point& p)
{
    return secondOrder (p, a / q) / secondOrder (p, 1.0 / (a * q));
}

Complex onePole (const Point& p)
{
    const auto last = std::exp (-p.tuned);
    return (1.0 - last) / (1.0 - last * p.z);
}

Complex moog (const Point& p)
{
    const auto cutoff = 1.16 * p.tuned / juce::MathConstants<double>::pi;
    const auto poles = 0.35013 * std::pow (cutoff * (1.0 + 0.3 * p.z) / (1.0 - (1.0 - cutoff) * p.z), 4);
    return 2.0 * poles / (1.0 + 0.5 * q * (1.0 - 0.15 * cutoff * cutoff) * p.z * poles);
}

Complex ladder (const Point& p)
{
    const auto cutoff = std::min (0.8, p.tuned);
    const auto poles = std::pow (cutoff / (1.0 - (1.0 - cutoff) * p.z), 4);
    return 2.0 * poles / (1.0 + 0.5 * q * p.z * poles);
}

Complex phaser (const Point& p)
{
    const auto delay = p.tuned / juce::MathConstants<double>::pi;
    const auto coefficient = (1.0 - delay) / (1.0 + delay);
    const auto stages = std::pow ((p.z - coefficient) / (1.0 - coefficient * p.z), 6);
    return 1.0 + stages / (1.0 - (q - 0.3) * 0.99 / 9.6 * p.z * stages);
}

const Case cases[]
{
    check<MoogFilterSubType> ("moog", 0, moog),
    check<MoogFilterSubType> ("moog", 2, moog),
    check<SimpleOnePoleSubType> ("one_pole", 0, onePole),
    check<SimpleOnePoleSubType> ("one_pole", 1, [] (const Point& p) { return 1.0 - onePole (p); }),
    check<SimpleOnePoleSubType> ("one_pole", 2, [] (const Point&) { return Complex (1.0); }),
    check<StaticBiquadSubType> ("biquad", 0, [] (const Point& p) { return 1.0 / secondOrder (p, butterworth); }),
    check<StaticBiquadSubType> ("biquad", 1, [] (const Point& p) { return p.s * p.s / secondOrder (p, butterworth); }),
    check<StaticBiquadSubType> ("biquad", 2, lowShelf),
    check<StaticBiquadSubType> ("biquad", 3, highShelf),
    check<StaticBiquadSubType> ("biquad", 4, peak),
    check<StaticBiquadSubType> ("biquad", 5, [] (const Point& p) { return 1.0 / secondOrder (p, 1.0 / (3.0 * q)); }),
    check<PhaseAllpassSubType> ("allpass", 0, phaser),
    check<LadderSubType> ("ladder", 0, ladder),
    check<StateVariableFilterSubType> ("svf", 0, [] (const Point& p) { return 1.0 / secondOrder (p, getStateVariableDamping()); }),
    check<StateVariableFilterSubType> ("svf", 1, [] (const Point& p) { return p.s * p.s / secondOrder (p, getStateVariableDamping()); }),
    check<StateVariableFilterSubType> ("svf", 2, [] (const Point& p) { return p.s / secondOrder (p, getStateVariableDamping()); }),
    check<StateVariableFilterSubType> ("svf", 3, [] (const Point& p) { return (p.s * p.s + 1.0) / secondOrder (p, getStateVariableDamping()); }),
    check<StateVariableFilterSubType> ("svf", 4, [] (const Point& p) { return secondOrder (p, -1.0 / q) / secondOrder (p, 1.0 / q); }),
    check<StateVariableFilterSubType> ("svf", 5, [] (const Point&) { return Complex (1.0); }),
    check<LinkwitzRiley> ("linkwitzriley", 0, [] (const Point& p) { return std::pow (secondOrder (p, butterworth), -2); }),
    check<LinkwitzRiley> ("linkwitzriley", 1, [] (const Point& p) { return std::pow (p.s * p.s / secondOrder (p, butterworth), 2); }),
    check<LinkwitzRiley> ("linkwitzriley", 2, [] (const Point& p) { return secondOrder (p, -butterworth) / secondOrder (p, butterworth); }),
    check<LinkwitzRiley> ("linkwitzriley", 3, [] (const Point&) { return Complex(); }),
    check<StateVariableEqSubType> ("svf_eq", 0, [] (const Point& p) { return 1.0 / secondOrder (p, 1.0 / q); }),
    check<StateVariableEqSubType> ("svf_eq", 1, [] (const Point& p) { return p.s * p.s / secondOrder (p, 1.0 / q); }),
    check<StateVariableEqSubType> ("svf_eq", 2, lowShelf),
    check<StateVariableEqSubType> ("svf_eq", 3, highShelf),
    check<StateVariableEqSubType> ("svf_eq", 4, peak)
};

/** Filters loud noise: at first with settings that change with every block, then with the cut-off modulated over its whole
    range five times a second, then with the highest settings. Returns the loudest sample.
*/
template <typename T>
float sweep (int mode, double sampleRate)
{
    constexpr int blockSize = 64, numBlocks = 3000;

    juce::Random random (42);
    juce::AudioBuffer<float> audio (2, blockSize);
    auto filter = makeFilter<T> (mode, sampleRate);
    auto loudest = 0.0f;

    for (int block = 0; block < numBlocks; ++block)
    {
        FilterRenderData data { audio, 0, blockSize };
        const auto isRandom = block < numBlocks / 3, isModulated = ! isRandom && block < 2 * numBlocks / 3;

        filter.setFrequency (isRandom ? 20.0 * std::pow (1000.0, random.nextDouble()) : 20000.0);
        filter.setQ (isRandom ? 10.0 * random.nextDouble() : isModulated ? 5.0 : 10.0);
        filter.setGain (isRandom ? 4.0 * random.nextDouble() : 0.0);

        if (isModulated)
            data.frequencyModulation = 0.5 + 0.5 * std::sin (juce::MathConstants<double>::twoPi * 5.0 * block * blockSize / sampleRate);

        for (int i = 0; i < 2 * blockSize; ++i)
            audio.setSample (i % 2, i / 2, random.nextFloat() * 2.0f - 1.0f);

        filter.processBlock (data);

        for (int i = 0; i < blockSize; ++i)
            if (const auto level = std::abs (audio.getSample (1, i)); ! (level <= loudest))
                loudest = std::isfinite (level) ? level : 1.0e30f;
    }

    return loudest;
}

template <typename... Types>
void sweepAll()
{
    for (auto sampleRate : { 8000.0, 32000.0, 44100.0, 192000.0 })
    {
        ([&]
        {
            for (int mode = 0; mode < static_cast<int> (std::size (Types::modes)); ++mode)
            {
                CAPTURE (Types::getStaticId().toString());
                CAPTURE (std::string (Types::modes[mode].name));
                CAPTURE (sampleRate);
                CHECK (sweep<Types> (mode, sampleRate) < 40.0f); // the highest resonance is close to a whistle
            }
        }(), ...);
    }
}
} // namespace

TEST_CASE ("filters have the response of their formulas")
{
    for (auto sampleRate : { 8000.0, 44100.0, 192000.0 })
    {
        for (auto& c : cases)
        {
            const auto impulse = c.render (c.mode, sampleRate);
            const auto tuned = juce::MathConstants<double>::twoPi * frequency / sampleRate;

            for (auto ratio : { 0.25, 0.9, 1.0, 1.3, 3.0 })
            {
                const auto z = std::polar (1.0, -tuned * ratio);
                const auto expected = c.formula ({ z, (1.0 - z) / (1.0 + z) / std::tan (tuned * 0.5), tuned });

                CAPTURE (std::string (c.name));
                CAPTURE (c.mode);
                CAPTURE (sampleRate);
                CAPTURE (ratio);
                CHECK (std::abs (getResponse (impulse, tuned * ratio) - expected) < 0.01 * std::max (1.0, std::abs (expected)));
            }
        }
    }
}

TEST_CASE ("filters stay bounded at every sample rate, however fast their settings change")
{
    sweepAll<MoogFilterSubType, SimpleOnePoleSubType, RingmodFilterSubType, StaticBiquadSubType, PhaseAllpassSubType,
             LadderSubType, StateVariableFilterSubType, LinkwitzRiley, StateVariableEqSubType>();
}
