#include "tools/packer/WavetableBank.h"

#include <complex>
#include <juce_audio_formats/juce_audio_formats.h>
#include "base/checked/CheckedInput.h"
#include "base/pools/SafeDecoding.h"
#include "dsp/fft/RealFft.h"

namespace orva::packer
{

using Spectrum = std::vector<std::complex<double>>;     // of one cycle: its harmonics from the first one on

static constexpr int largestTable = 2048, longestCycle = 16384;
static constexpr double highestFrequency = 20000.0;

static Spectrum readHarmonics (const juce::File& file)
{
    const auto require = [&] (bool condition, const char* problem)
    {
        if (! condition)
            throw std::runtime_error ((file.getFullPathName() + problem).toStdString());
    };

    juce::WavAudioFormat format;
    const auto reader = SafeDecoding::openAudio (format, checked::openFile (file));
    require (reader != nullptr && reader->lengthInSamples > 1, " is missing or isn't a WAV file with samples");
    require (reader->lengthInSamples <= longestCycle, " is too long for a single cycle");

    const auto length = static_cast<int> (reader->lengthInSamples);
    juce::AudioBuffer<float> cycle (1, length);
    require (reader->read (&cycle, 0, length, 0, true, false), " can't be read");

    std::vector<std::complex<double>> turns;

    for (int i = 0; i < length; ++i)
        turns.push_back (std::polar (1.0 / length, -juce::MathConstants<double>::twoPi * i / length));

    Spectrum harmonics (static_cast<size_t> (juce::jmin ((length - 1) / 2, largestTable / 4)));

    for (size_t h = 0; h < harmonics.size(); ++h)
        for (int i = 0; i < length; ++i)
            harmonics[h] += static_cast<double> (cycle.getSample (0, i)) * turns[(h + 1) * static_cast<size_t> (i) % turns.size()];

    // The synthesiser raises tables to their full level, also what is left of rounding.
    constexpr auto smallestLevel = 1.0e-6;
    require (std::any_of (harmonics.begin(), harmonics.end(), [] (const auto& h) { return std::abs (h) > smallestLevel; }), " is silent");
    return harmonics;
}

/** The tables of one key, one after another. The synthesiser draws straight lines between their points, so the highest harmonic needs several. */
static juce::ValueTree makeSet (int key, const std::vector<Spectrum>& cycles)
{
    const auto frequency = juce::MidiMessage::getMidiNoteInHertz (key);
    size_t numHarmonics = 1;

    for (const auto& cycle : cycles)
        numHarmonics = juce::jmax (numHarmonics, juce::jmin (cycle.size(), static_cast<size_t> (highestFrequency / frequency)));

    const auto size = static_cast<size_t> (juce::jlimit (64, largestTable, juce::nextPowerOfTwo (8 * static_cast<int> (numHarmonics))));
    std::vector<float> re (size / 2 + 1), im (size / 2 + 1), tables (size * cycles.size());
    RealFft<double> fft;
    fft.prepare (size);

    for (size_t i = 0; i < cycles.size(); ++i)
    {
        for (size_t h = 1; h < re.size(); ++h)
        {
            const auto value = h <= juce::jmin (numHarmonics, cycles[i].size()) ? cycles[i][h - 1] * static_cast<double> (size) : std::complex<double>();
            re[h] = static_cast<float> (value.real());
            im[h] = static_cast<float> (value.imag());
        }

        fft.inverse (tables.data() + i * size, re.data(), im.data());
    }

    return { "Set", { { "noteNumber", key },
                      { "amount", static_cast<int> (cycles.size()) },
                      { "sampleRate", frequency * static_cast<double> (size) },
                      { "data", juce::var (tables.data(), tables.size() * sizeof (float)) } } };
}

juce::ValueTree makeWavetableBank (const juce::Array<juce::File>& files)
{
    std::vector<Spectrum> cycles;

    for (const auto& file : files)
        cycles.push_back (readHarmonics (file));

    juce::ValueTree bank ("Bank");

    for (int key = 0; key < 128; ++key)
        bank.appendChild (makeSet (key, cycles), nullptr);

    return bank;
}

} // namespace orva::packer
