#pragma once

#include "tests/modules/synths/TestSynths.h"

namespace orva::test
{

/** A whole instance with one synthesiser, whose notes start and stop at once, played as a host would. */
template <class Synth>
class SynthPlayer
{
public:
    explicit SynthPlayer (double rate = 48000.0, int size = 512) : sampleRate (rate), blockSize (size)
    {
        for (const auto* name : { "Attack", "Release" })
            if (auto* envelope = synth.getGainChain()->getChildProcessor (0))
                for (int i = 0; i < envelope->getNumParameters(); ++i)
                    if (envelope->getIdentifierForParameterIndex (i).toString() == name)
                        envelope->setInternalAttribute (i, 0.0f);

        synth.setInternalAttribute (ModulatorSynth::Gain, 1.0f);
        instance.prepareForPlayback (sampleRate, blockSize);
        render (0.05);
    }

    void set (std::initializer_list<std::pair<int, float>> attributes)
    {
        for (const auto& [index, value] : attributes)
            synth.setInternalAttribute (index, value);
    }

    void noteOn (int note, int channel = 1)     { midi.addEvent (juce::MidiMessage::noteOn (channel, note, (juce::uint8) 127), 0); }
    void noteOff (int note, int channel = 1)    { midi.addEvent (juce::MidiMessage::noteOff (channel, note), 0); }

    /** What was rendered, and how sharply it bends, also where it begins: whatever was set before takes effect there. A step is as
        large as itself, a low sine next to nothing. */
    struct Sound : juce::AudioBuffer<float>
    {
        using AudioBuffer::AudioBuffer;
        float sharpestBend = 0.0f;
    };

    Sound render (double seconds)
    {
        const auto numSamples = static_cast<int> (seconds * sampleRate);
        Sound result (2, numSamples);
        juce::AudioBuffer<float> block;

        for (int start = 0; start < numSamples; start += blockSize)
        {
            block.setSize (2, juce::jmin (blockSize, numSamples - start));
            block.clear();
            instance.renderBlock (block, midi);
            midi.clear();

            for (int channel = 0; channel < 2; ++channel)
                result.copyFrom (channel, start, block, channel, 0, block.getNumSamples());
        }

        for (int channel = 0; channel < 2; ++channel)
        {
            auto& [a, b] = lastSamples[static_cast<size_t> (channel)];

            for (int i = 0; i < numSamples; ++i)
            {
                const auto next = result.getSample (channel, i);
                result.sharpestBend = juce::jmax (result.sharpestBend, std::abs (next - 2.0f * b + a));
                a = std::exchange (b, next);
            }
        }

        return result;
    }

    /** The amplitude of a sine of that frequency in the recording. */
    double getLevel (const juce::AudioBuffer<float>& audio, double frequency, int channel = 0) const
    {
        double real = 0.0, imaginary = 0.0, sum = 0.0;

        for (int i = 0; i < audio.getNumSamples(); ++i)
        {
            const auto window = 0.5 - 0.5 * std::cos (juce::MathConstants<double>::twoPi * (i + 0.5) / audio.getNumSamples());
            const auto angle = juce::MathConstants<double>::twoPi * frequency * i / sampleRate;
            real += window * audio.getSample (channel, i) * std::cos (angle);
            imaginary += window * audio.getSample (channel, i) * std::sin (angle);
            sum += window;
        }

        return 2.0 * std::hypot (real, imaginary) / sum;
    }

    const double sampleRate;
    const int blockSize;
    InstanceWithModules instance;
    ModulatorSynthChain& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 32));
    Synth& synth = addSynth();
    juce::MidiBuffer midi;

private:
    std::array<std::array<float, 2>, 2> lastSamples {};

    Synth& addSynth()
    {
        auto added = std::make_unique<Synth> (&instance, "Synth", 32);
        auto& result = *added;
        root.getHandler()->add (std::move (added), nullptr);
        return result;
    }
};

} // namespace orva::test
