#include "dsp/filters/FilterBank.h"

#include <complex>
#include <doctest/doctest.h>
#include <thread>

using namespace orva;

namespace
{
/** The level of a filtered sine, after the filter has settled. Voice -1 is the monophonic filter. */
float measure (FilterBank& bank, double frequency, int voice = -1)
{
    juce::AudioBuffer<float> audio (1, 8820);

    for (int i = 0; i < audio.getNumSamples(); ++i)
        audio.setSample (0, i, static_cast<float> (std::sin (juce::MathConstants<double>::twoPi * frequency * i / 44100.0)));

    for (int start = 0; start < audio.getNumSamples(); start += 63)
    {
        FilterRenderData data { audio, start, 63 };
        voice < 0 ? bank.processMonophonic (data) : bank.processVoice (voice, data);
    }

    return audio.getMagnitude (0, 4410, 4410);
}
} // namespace

TEST_CASE ("a filter bank sounds as its mode says")
{
    struct Case { FilterMode mode; float low, high; }; // at 50 Hz and 15 kHz, cut-off 1 kHz, gain 2

    const Case cases[] { { FilterMode::LowPass, 1.0f, 0.0f },           { FilterMode::HighPass, 0.0f, 1.0f },
                         { FilterMode::LowShelf, 2.0f, 1.0f },          { FilterMode::HighShelf, 1.0f, 2.0f },
                         { FilterMode::Peak, 1.0f, 1.0f },              { FilterMode::StateVariablePeak, 1.0f, 1.0f },
                         { FilterMode::ResoLow, 1.0f, 0.0f },           { FilterMode::StateVariableLP, 1.0f, 0.0f },
                         { FilterMode::LadderFourPoleHP, 1.0f, 0.0f },  { FilterMode::StateVariableHP, 0.0f, 1.0f },
                         { FilterMode::OnePoleLowPass, 1.0f, 0.05f },   { FilterMode::OnePoleHighPass, 0.05f, 1.0f },
                         { FilterMode::StateVariableNotch, 1.0f, 1.0f },{ FilterMode::StateVariableBandPass, 0.05f, 0.02f } };

    FilterBank bank (1);
    bank.setFrequency (1000.0);
    bank.setGain (2.0f);

    for (auto& c : cases)
    {
        bank.setMode (static_cast<int> (c.mode));

        CAPTURE (std::string (filterModeNames[bank.getMode()]));
        CHECK (measure (bank, 50.0) == doctest::Approx (c.low).epsilon (0.06));
        CHECK (measure (bank, 15000.0) == doctest::Approx (c.high).epsilon (0.06));
    }
}

TEST_CASE ("each voice has its own filter, and unknown voices share a spare one")
{
    FilterBank bank (4);
    bank.setMode (static_cast<int> (FilterMode::LowPass));
    bank.setFrequency (20.0);

    juce::AudioBuffer<float> audio (2, 64);
    const auto render = [&] (int voice, float input)
    {
        FilterRenderData data { audio, 0, 64 };

        for (int c = 0; c < 2; ++c)
            juce::FloatVectorOperations::fill (audio.getWritePointer (c), input, 64);

        bank.processVoice (voice, data);
        return audio.getMagnitude (0, 64);
    };

    render (1, 1.0f);
    render (300, 1.0f);

    CHECK (render (0, 0.0f) == 0.0f);
    CHECK (render (1, 0.0f) > 0.0f);
    CHECK (render (-7, 0.0f) > 0.0f);

    bank.resetVoice (1);
    CHECK (render (1, 0.0f) == 0.0f);
}

TEST_CASE ("a filter bank changes its mode and settings while it renders")
{
    FilterBank bank (8);
    std::atomic<bool> finished { false };

    std::thread editor ([&]
    {
        for (int i = 0; i < 2000; ++i)
        {
            bank.setMode (i % numFilterModes);
            bank.setFrequency (100.0 + i);
            bank.setSampleRate (i % 2 == 0 ? 44100.0 : 48000.0);
        }

        finished = true;
    });

    auto isFinite = true;

    while (! finished)
        isFinite = std::isfinite (measure (bank, 440.0, 3)) && isFinite;

    editor.join();
    CHECK (isFinite);
}

TEST_CASE ("a filter's curve follows the modulation of the displayed voice")
{
    FilterBank bank (4);
    bank.setMode (static_cast<int> (FilterMode::StateVariableHP));
    bank.setDisplayVoice (2);

    juce::AudioBuffer<float> audio (2, 8);
    FilterRenderData data { audio, 0, 8 };

    data.frequencyModulation = 0.5;
    bank.processVoice (2, data);
    data.frequencyModulation = 0.1;
    bank.processVoice (1, data);

    const auto shown = bank.getDisplayCoefficients(), expected = juce::IIRCoefficients::makeHighPass (44100.0, 500.0, 1.0 / 0.901);
    CHECK (std::equal (shown.coefficients, shown.coefficients + 5, expected.coefficients));
    CHECK (FilterBank (1).getDisplayCoefficients().coefficients[0] == 0.0f);
}

TEST_CASE ("a filter's curve is what is heard")
{
    constexpr auto rate = 44100.0, cutoff = 1000.0;

    for (const auto mode : { FilterMode::LowPass, FilterMode::HighPass, FilterMode::LowShelf, FilterMode::HighShelf, FilterMode::Peak, FilterMode::ResoLow, FilterMode::StateVariableLP, FilterMode::StateVariableHP,
                             FilterMode::StateVariableNotch, FilterMode::StateVariableBandPass, FilterMode::OnePoleLowPass, FilterMode::OnePoleHighPass, FilterMode::MoogLP, FilterMode::LadderFourPoleLP })
        for (const auto q : { 0.5, 2.0, 7.0 })
        {
            FilterBank bank (1);
            bank.setSampleRate (rate);
            bank.setFrequency (cutoff);
            bank.setQ (q);
            bank.setGain (2.0f);
            bank.setMode (static_cast<int> (mode));

            juce::AudioBuffer<float> click (2, 16384);
            click.clear();
            click.setSample (0, 0, 1.0f);
            FilterRenderData data { click, 0, click.getNumSamples() };
            bank.processMonophonic (data);

            // A curve of second order follows two of four poles.
            const auto hasFourPoles = mode == FilterMode::MoogLP || mode == FilterMode::LadderFourPoleLP;

            for (const auto place : { 0.1, 0.25, 0.37, 0.7, 1.0, 1.5, 4.0 })
            {
                const auto step = std::polar (1.0, -juce::MathConstants<double>::twoPi * place * cutoff / rate);
                std::complex<double> heard, direction = 1.0;

                for (int i = 0; i < click.getNumSamples(); ++i, direction *= step)
                    heard += direction * static_cast<double> (click.getSample (0, i));

                const auto curve = bank.getDisplayCoefficients();
                const auto c = [&] (int i) { return static_cast<double> (curve.coefficients[i]); };
                const auto shown = (c (0) + c (1) * step + c (2) * step * step) / (1.0 + c (3) * step + c (4) * step * step);
                const auto decibels = [] (auto value) { return 20.0 * std::log10 (std::abs (value) + 0.01); };
                INFO (std::string (filterModeNames[static_cast<int> (mode)]), " at ", place, ", q ", q);
                CHECK (std::abs (decibels (shown) - decibels (heard)) < (hasFourPoles ? 11.0 : 0.2));
            }
        }
}
