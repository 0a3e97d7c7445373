#pragma once

#include <functional>
#include <memory>
#include <string_view>
#include <vector>
#include <juce_audio_basics/juce_audio_basics.h>

/** Numbers mean what they say: each setting that speaks of milliseconds, hertz, beats, decibels or cents is measured in what sounds.

        { "Delay", "DelayTimeLeft", { 50, 300, 3000 }, milliseconds, echo(), { { "TempoSync", 0 } } }

    It is set before a note and turned while one sounds, at two sample rates and in blocks of two lengths. */
namespace orva::units
{

using Signal = std::function<float (int sample)>;

inline float silence (int)    { return 0.0f; }
inline float constant (int)   { return 1.0f; }

/** A module or node that sounds. */
class Player
{
public:
    Player (double sampleRate, int size) : rate (sampleRate), blockSize (size) {}
    virtual ~Player() = default;

    virtual void set (const juce::String& setting, double value) = 0;

    /** Notes begin and end with the next sample. */
    virtual void send (const juce::MidiMessage&) = 0;

    void on (int key = 69)     { send (juce::MidiMessage::noteOn (1, key, juce::uint8 (127))); }
    void off (int key = 69)    { send (juce::MidiMessage::noteOff (1, key)); }

    /** What comes out of the measured channel, while the signal goes into all of them. */
    std::vector<float> play (double milliseconds, const Signal& input = silence);

    const double rate;
    const int blockSize;
    int measuredChannel = 0;

protected:
    /** One block, in place. */
    virtual void process (juce::AudioBuffer<float>&) = 0;
};

/** Of what is measured, and what it may be off. */
struct Unit
{
    std::string_view name;
    double part, absolute;

    /** For a formula that promises less. */
    constexpr Unit within (double newPart, double newAbsolute = 0.0) const    { return { name, newPart, newAbsolute }; }
};

constexpr Unit milliseconds { "ms", 0.01, 1.5 }, hertz { "Hz", 0.01, 0.0 }, decibels { "dB", 0.0, 0.1 }, cents { "cents", 0.0, 1.0 };

/** Begins a note and measures. The expected number tells how long to listen, or where; it is never the answer. */
using Measure = std::function<double (Player&, double expected)>;

using Settings = std::vector<std::pair<juce::String, double>>;

/** How a formula makes another number of what is set. */
using Expected = std::function<double (double value, const Player&)>;

inline Expected times (double factor)    { return [factor] (double value, const Player&) { return factor * value; }; }

struct Row
{
    juce::String type, setting;
    std::vector<double> values;
    Unit unit;
    Measure measure;
    Settings others {};
    Expected expected = times (1.0);
    juce::StringArray notIn {};      // places where it means something else
};

using MakePlayer = std::function<std::unique_ptr<Player> (const juce::String& type, double rate, int blockSize)>;

/** Plays the rows, and fails the test for each number that isn't heard. ORVA_UNITS in the
    environment chooses rows, such as "LFO.Freq". */
void hear (const std::vector<Row>&, const juce::String& place, const MakePlayer&);

} // namespace orva::units
