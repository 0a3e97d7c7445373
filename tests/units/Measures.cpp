#include "tests/units/Measures.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <limits>
#include "core/controller/TempoSyncTable.h"

namespace orva::units
{

constexpr auto notHeard = std::numeric_limits<double>::quiet_NaN(), turn = juce::MathConstants<double>::twoPi;

double getTimeTo (const std::vector<float>& heard, double rate, double level, double fromMilliseconds)
{
    const auto start = heard.begin() + juce::jmin (static_cast<std::ptrdiff_t> (heard.size()), static_cast<std::ptrdiff_t> (fromMilliseconds * 0.001 * rate));
    const auto isBeyond = [level] (float sample) { return sample >= level; };
    const auto passed = start == heard.end() ? start : std::find_if (start, heard.end(), [&, before = isBeyond (*start)] (float sample) { return isBeyond (sample) != before; });
    return passed == heard.end() ? notHeard : static_cast<double> (passed - start) * 1000.0 / rate;
}

double getFrequency (const std::vector<float>& heard, double rate)
{
    const auto [lowest, highest] = std::minmax_element (heard.begin(), heard.end());
    const auto middle = 0.5f * (*lowest + *highest), band = 0.1f * (*highest - *lowest);
    std::vector<double> rises;
    auto wasLow = false;

    for (size_t i = 1; i < heard.size(); ++i)
    {
        wasLow = wasLow || heard[i] < middle - band;

        if (wasLow && heard[i] >= middle)
        {
            rises.push_back (static_cast<double> (i) - static_cast<double> ((heard[i] - middle) / (heard[i] - heard[i - 1])));
            wasLow = false;
        }
    }

    return rises.size() > 1 ? static_cast<double> (rises.size() - 1) * rate / (rises.back() - rises.front()) : 0.0;
}

double getLevel (const std::vector<float>& heard, double rate, double hertz)
{
    auto real = 0.0, imaginary = 0.0;

    for (size_t i = 0; i < heard.size(); ++i)
    {
        const auto place = static_cast<double> (i), window = 0.5 - 0.5 * std::cos (turn * place / static_cast<double> (heard.size()));
        real += window * heard[i] * std::cos (turn * hertz * place / rate);
        imaginary += window * heard[i] * std::sin (turn * hertz * place / rate);
    }

    return 4.0 * std::hypot (real, imaginary) / static_cast<double> (heard.size());
}

double toDecibels (double factor)    { return 20.0 * std::log10 (juce::jmax (1.0e-9, factor)); }
double toCents (double ratio)        { return 1200.0 * std::log2 (ratio); }

Expected notesOf (double beatsPerMinute)
{
    return [=] (double index, const Player&) { return 1000.0 * TempoSyncTable::getSeconds (beatsPerMinute, static_cast<int> (index)); };
}

//==============================================================================
Measure reach (double level)
{
    return [=] (Player& player, double expected)
    {
        constexpr auto start = 1.0;     // a voice comes up from nothing within its first samples
        player.on();
        return start + getTimeTo (player.play (1.2 * expected + 50.0, constant), player.rate, level, start);
    };
}

Measure release (double level)
{
    return [=] (Player& player, double expected)
    {
        player.on();
        player.play (200.0, constant);
        player.off();
        return getTimeTo (player.play (1.2 * expected + 50.0, constant), player.rate, level);
    };
}

Measure step (double from, double to, double level, double startMilliseconds)
{
    return [=] (Player& player, double expected)
    {
        player.on();
        player.play (500.0, [=] (int) { return static_cast<float> (from); });
        const auto heard = player.play (startMilliseconds + 1.2 * expected + 50.0, [=] (int) { return static_cast<float> (to); });
        return startMilliseconds + getTimeTo (heard, player.rate, level, startMilliseconds);
    };
}

Measure turned (const juce::String& setting, double from, double to, double level)
{
    return [=] (Player& player, double expected)
    {
        player.set (setting, from);
        player.on();
        player.play (1.5 * expected + 50.0, constant);
        player.set (setting, to);
        return getTimeTo (player.play (1.2 * expected + 50.0, constant), player.rate, level);
    };
}

static float click (int sample)    { return sample == 0 ? 1.0f : 0.0f; }

static Measure findClick (int firstSample)
{
    return [=] (Player& player, double expected)
    {
        player.on();
        player.play (50.0);
        const auto heard = player.play (1.2 * expected + 50.0, click);
        const auto loudest = std::max_element (heard.begin() + firstSample, heard.end(), [] (float a, float b) { return std::abs (a) < std::abs (b); });
        return static_cast<double> (loudest - heard.begin()) * 1000.0 / player.rate;
    };
}

Measure delay()    { return findClick (0); }
Measure echo()     { return findClick (8); }

//==============================================================================
Measure frequency (float input)
{
    return [=] (Player& player, double expected)
    {
        const auto signal = [input] (int) { return input; };
        player.on();
        player.play (50.0, signal);
        return getFrequency (player.play (juce::jmax (500.0, 4500.0 / expected), signal), player.rate);
    };
}

namespace
{
    /** The answer to a click. */
    struct Response
    {
        explicit Response (Player& player) : rate (player.rate)
        {
            constexpr auto level = 0.1f;       // filters with drive stay clean
            player.on();
            player.play (300.0);
            heard = player.play (250.0, [] (int i) { return level * click (i); });

            for (auto& sample : heard)
                sample /= level;
        }

        double getDecibels (double hertz) const
        {
            const auto step = std::polar (1.0, turn * hertz / rate);
            std::complex<double> sum, direction = 1.0;

            for (const auto sample : heard)
            {
                sum += direction * static_cast<double> (sample);
                direction *= step;
            }

            return toDecibels (std::abs (sum));
        }

        double rate;
        std::vector<float> heard;
    };

    struct Range { double low, high; };

    Range getOctavesAround (double hertz, double rate, double octaves = 3.0)
    {
        return { hertz * std::exp2 (-octaves), juce::jmin (hertz * std::exp2 (octaves), 0.49 * rate) };
    }
}

static Measure findExtreme (double sign, double octaves)
{
    return [=] (Player& player, double expected)
    {
        const Response response (player);
        auto range = getOctavesAround (expected, player.rate, octaves);
        auto best = range.low;

        for (int pass = 0; pass < 3; ++pass)
        {
            constexpr auto numSteps = 60;
            const auto step = std::pow (range.high / range.low, 1.0 / numSteps);
            auto highest = -std::numeric_limits<double>::max();

            for (auto hertz = range.low; hertz < range.high * 1.0001; hertz *= step)
                if (const auto level = sign * response.getDecibels (hertz); level > highest)
                {
                    highest = level;
                    best = hertz;
                }

            range = { best / step, best * step };
        }

        return best;
    };
}

Measure peak()                     { return findExtreme (1.0, 3.0); }
Measure notch (double octaves)     { return findExtreme (-1.0, octaves); }

Measure cutoff (double passingHertz, double decibels)
{
    return [=] (Player& player, double expected)
    {
        const Response response (player);
        const auto isAbove = [&, level = response.getDecibels (passingHertz) + decibels] (double hertz) { return response.getDecibels (hertz) > level; };
        auto [low, high] = getOctavesAround (expected, player.rate);
        const auto lowIsAbove = isAbove (low);

        if (lowIsAbove == isAbove (high))
            return notHeard;

        for (int i = 0; i < 30; ++i)
        {
            const auto middle = std::sqrt (low * high);
            (isAbove (middle) == lowIsAbove ? low : high) = middle;
        }

        return low;
    };
}

//==============================================================================
Measure level()
{
    return [] (Player& player, double)
    {
        player.on();
        player.play (400.0, constant);
        const auto heard = player.play (100.0, constant);
        const auto [lowest, highest] = std::minmax_element (heard.begin(), heard.end());
        return toDecibels (std::max (-*lowest, *highest));
    };
}

Measure gain (double hertz, double inputLevel)
{
    return [=] (Player& player, double)
    {
        const auto sine = [=, &player] (int i) { return static_cast<float> (inputLevel * std::sin (turn * hertz * i / player.rate)); };
        player.on();
        player.play (500.0, sine);
        return toDecibels (getLevel (player.play (200.0, sine), player.rate, hertz) / inputLevel);
    };
}

Measure opening()
{
    return [] (Player& player, double expected)
    {
        constexpr auto duration = 1000.0;
        const auto getGain = [=] (double time) { return std::pow (10.0, (expected - 6.0 + 12.0 * time / duration) / 20.0); };
        player.on();
        const auto heard = player.play (duration, [&] (int i) { return static_cast<float> (getGain (1000.0 * i / player.rate)); });
        return toDecibels (getGain (getTimeTo (heard, player.rate, 0.5 * getGain (0.5 * duration))));
    };
}

Measure onRight (Measure measure)
{
    return [=] (Player& player, double expected)
    {
        player.measuredChannel = 1;
        return measure (player, expected);
    };
}

Measure pitch (const juce::MidiMessage& message)
{
    return [=] (Player& player, double)
    {
        player.on (69);
        player.send (message);
        player.play (100.0);
        return toCents (getFrequency (player.play (500.0), player.rate) / 440.0);
    };
}

} // namespace orva::units
