#include "tools/host/Loudness.h"

namespace host
{

namespace
{
constexpr double silence = -70.0;

struct Biquad
{
    double b0, b1, b2, a1, a2;
    double z1 = 0.0, z2 = 0.0;

    double next (double x)
    {
        const auto y = b0 * x + z1;
        z1 = b1 * x - a1 * y + z2;
        z2 = b2 * x - a2 * y;
        return y;
    }
};

/** The head's effect: a high shelf of 4 dB. */
Biquad makeShelf (double sampleRate)
{
    const auto k = std::tan (juce::MathConstants<double>::pi * 1681.974450955533 / sampleRate);
    const auto q = 0.7071752369554196, high = std::pow (10.0, 3.999843853973347 / 20.0), band = std::pow (high, 0.4996667741545416);
    const auto a0 = 1.0 + k / q + k * k;

    return { (high + band * k / q + k * k) / a0, 2.0 * (k * k - high) / a0, (high - band * k / q + k * k) / a0,
             2.0 * (k * k - 1.0) / a0, (1.0 - k / q + k * k) / a0 };
}

Biquad makeHighPass (double sampleRate)
{
    const auto k = std::tan (juce::MathConstants<double>::pi * 38.13547087602444 / sampleRate);
    const auto q = 0.5003270373238773;
    const auto a0 = 1.0 + k / q + k * k;

    return { 1.0, -2.0, 1.0, 2.0 * (k * k - 1.0) / a0, (1.0 - k / q + k * k) / a0 };
}

double toLoudness (double power)
{
    return power > 0.0 ? -0.691 + 10.0 * std::log10 (power) : silence;
}

/** The power of those passages that are louder than the gate. */
double averageAbove (const std::vector<double>& powers, double gate)
{
    double sum = 0.0;
    int number = 0;

    for (auto power : powers)
    {
        if (toLoudness (power) > gate)
        {
            sum += power;
            ++number;
        }
    }

    return number > 0 ? sum / number : 0.0;
}
}

double measureLoudness (const juce::AudioBuffer<float>& audio, double sampleRate)
{
    // Passages last 400 ms and overlap by three quarters, so each is made of four steps.
    const auto step = static_cast<int> (0.1 * sampleRate);
    std::vector<double> steps (static_cast<size_t> (audio.getNumSamples() / step));

    for (int channel = 0; channel < audio.getNumChannels(); ++channel)
    {
        auto shelf = makeShelf (sampleRate), highPass = makeHighPass (sampleRate);
        const auto* sample = audio.getReadPointer (channel);

        for (auto& power : steps)
            for (int i = 0; i < step; ++i)
                power += juce::square (highPass.next (shelf.next (*sample++))) / step;
    }

    std::vector<double> passages;

    for (size_t i = 3; i < steps.size(); ++i)
        passages.push_back (0.25 * (steps[i - 3] + steps[i - 2] + steps[i - 1] + steps[i]));

    const auto relativeGate = toLoudness (averageAbove (passages, silence)) - 10.0;
    return juce::jmax (silence, toLoudness (averageAbove (passages, juce::jmax (silence, relativeGate))));
}

} // namespace host
