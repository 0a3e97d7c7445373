#include "modules/synths/WaveSynth.h"
#include "dsp/PanLaw.h"
#include "dsp/WaveTables.h"

namespace orva
{

using Vector = juce::FloatVectorOperations;

namespace
{
    struct WaveformChoice
    {
        mf::PolyBLEP::Waveform waveform;
        WaveTables::Values WaveTables::* picture;
    };

    /** By number, which begins at 1. */
    constexpr WaveformChoice waveformChoices[]
    {
        { mf::PolyBLEP::Sine,              &WaveTables::sine },
        { mf::PolyBLEP::Triangle,          &WaveTables::triangle },
        { mf::PolyBLEP::Sawtooth,          &WaveTables::saw },
        { mf::PolyBLEP::Pulse,             &WaveTables::square },
        { mf::PolyBLEP::WhiteNoise,        &WaveTables::randomSteps },
        { mf::PolyBLEP::TriangularPulse,   &WaveTables::triangle },
        { mf::PolyBLEP::SteppedSquare,     &WaveTables::square },
        { mf::PolyBLEP::FixedTrapezoid,    &WaveTables::saw },
        { mf::PolyBLEP::VariableTrapezoid, &WaveTables::saw }
    };

    class WaveSound : public ModulatorSynthSound
    {
    };
}

//==============================================================================
class WaveSynthVoice : public ModulatorSynthVoice
{
public:
    explicit WaveSynthVoice (WaveSynth& owner) : ModulatorSynthVoice (&owner), synth (owner) {}

    void startNote (int midiNoteNumber, float velocity, juce::SynthesiserSound* sound, int pitchWheel) override
    {
        ModulatorSynthVoice::startNote (midiNoteNumber, velocity, sound, pitchWheel);

        const auto frequency = 440.0 * std::exp2 ((midiNoteNumber + transposeAmount - 69) / 12.0);
        uptimeDelta = 1.0;
        usesSecondOscillator = synth.secondOscillatorEnabled;

        for (size_t i = 0; i < oscillators.size(); ++i)
        {
            auto& oscillator = oscillators[i];
            oscillator.baseIncrement = frequency * synth.oscillators[i].getPitchFactor() / getSampleRate();
            oscillator.phase = wrap (getCurrentEvent().getStartOffset() * oscillator.baseIncrement);
        }
    }

    void calculateBlock (int startSample, int numSamples) override
    {
        for (int done = 0; done < numSamples; done += chunkSize)
            renderOscillators (startSample + done, juce::jmin (chunkSize, numSamples - done));

        if (! usesSecondOscillator)
            voiceBuffer.copyFrom (1, startSample, voiceBuffer, 0, startSample, numSamples);

        applyVoiceEffects (startSample, numSamples);
        applyGainModulation (startSample, numSamples);

        if (usesSecondOscillator)
            mixOscillators (startSample, numSamples);
    }

private:
    static constexpr int chunkSize = 64;

    struct Oscillator
    {
        /** Whether the phase has passed its end. */
        bool advance (double increment) noexcept
        {
            const auto next = phase + increment;
            phase = wrap (next);
            return next >= 1.0;
        }

        double phase = 0.0, baseIncrement = 0.0;
        mf::PolyBLEP wave;
    };

    /** Pitches that run backwards stay in the period, too. */
    static double wrap (double phase) noexcept      { return phase - std::floor (phase); }

    void renderOscillators (int startSample, int numSamples) noexcept
    {
        std::array<std::array<double, chunkSize>, 2> positions, increments;
        const auto* pitch = getPitchValues();
        const auto& secondPitchRecord = synth.getOwnRecord (WaveSynth::Osc2PitchModulation);
        const auto* secondPitch = secondPitchRecord.getCurrentValues();
        const auto constantSecondPitch = secondPitchRecord.getConstantValue();
        const bool isSynced = synth.hardSync;
        auto& [first, second] = oscillators;

        for (int i = 0; i < numSamples; ++i)
        {
            const auto at = static_cast<size_t> (i);
            const auto sample = startSample + i;
            const auto factor = pitch != nullptr ? uptimeDelta * pitch[sample] : uptimeDelta;

            positions[0][at] = first.phase;
            increments[0][at] = factor * first.baseIncrement;
            const auto hasWrapped = first.advance (increments[0][at]);

            if (! usesSecondOscillator)
                continue;

            positions[1][at] = second.phase;
            increments[1][at] = factor * (secondPitch != nullptr ? secondPitch[sample] : constantSecondPitch) * second.baseIncrement;
            second.advance (increments[1][at]);

            if (isSynced && hasWrapped)
                second.phase = 0.0;
        }

        for (int i = 0; i < (usesSecondOscillator ? 2 : 1); ++i)
        {
            const auto at = static_cast<size_t> (i);
            const auto& settings = synth.oscillators[at];
            auto& oscillator = oscillators[at];

            // High notes have no room for harmonics.
            const auto waveform = oscillator.baseIncrement >= 0.25 ? mf::PolyBLEP::Sine : waveformChoices[settings.playedWaveformNumber - 1].waveform;
            oscillator.wave.render (voiceBuffer.getWritePointer (i, startSample), numSamples, { positions[at].data(), increments[at].data() }, waveform, settings.pulseWidth);
        }
    }

    void mixOscillators (int startSample, int numSamples) noexcept
    {
        const auto& mixRecord = synth.getOwnRecord (WaveSynth::MixModulation);
        const auto* mixValues = mixRecord.getCurrentValues();
        const auto constantMix = mixRecord.getChain().hasActive() ? mixRecord.getConstantValue() : synth.mix.get();
        const auto firstPan = getPanGains (synth.oscillators[0].pan * 0.01f), secondPan = getPanGains (synth.oscillators[1].pan * 0.01f);
        auto* left = voiceBuffer.getWritePointer (0);
        auto* right = voiceBuffer.getWritePointer (1);

        const auto mixAll = [&] (auto&& getMix)
        {
            for (int i = startSample; i < startSample + numSamples; ++i)
            {
                const float shareOfSecond = getMix (i);
                const auto a = left[i] * (1.0f - shareOfSecond), b = right[i] * shareOfSecond;
                left[i] = a * firstPan[0] + b * secondPan[0];
                right[i] = a * firstPan[1] + b * secondPan[1];
            }
        };

        if (mixValues != nullptr)
            mixAll ([=] (int i) { return mixValues[i]; });
        else
            mixAll ([=] (int) { return constantMix; });
    }

    WaveSynth& synth;
    std::array<Oscillator, 2> oscillators;
    bool usesSecondOscillator = true;
};

//==============================================================================
template <int index, auto member>
const Attribute::Access WaveSynth::ofOscillator = attribute::custom<WaveSynth> ([] (auto& synth) { return static_cast<float> ((synth.oscillators[index].*member).get()); },
                                                                   [] (auto& synth, float value) { synth.oscillators[index].*member = attribute::PlaceOf<member>::convert (value); });

const Attribute WaveSynth::attributes[]
{
    { OctaveTranspose1, "OctaveTranspose1", 0.0f, ofOscillator<0, &Oscillator::octaveTranspose> },
    { OctaveTranspose2, "OctaveTranspose2", 0.0f, ofOscillator<1, &Oscillator::octaveTranspose> },
    { Detune1,          "Detune1",          0.0f, ofOscillator<0, &Oscillator::detune> },
    { Detune2,          "Detune2",          0.0f, ofOscillator<1, &Oscillator::detune> },
    { WaveForm1,        "WaveForm1",        3.0f, ofOscillator<0, &Oscillator::waveformNumber> },
    { WaveForm2,        "WaveForm2",        3.0f, ofOscillator<1, &Oscillator::waveformNumber> },
    { Pan1,             "Pan1",             0.0f, ofOscillator<0, &Oscillator::pan> },
    { Pan2,             "Pan2",             0.0f, ofOscillator<1, &Oscillator::pan> },
    { Mix,              "Mix",              0.5f, attribute::number<&WaveSynth::mix> },
    { EnableSecondOscillator, "EnableSecondOscillator", 1.0f, attribute::onAboveHalf<&WaveSynth::secondOscillatorEnabled> },
    { PulseWidth1,      "PulseWidth1",      0.5f, ofOscillator<0, &Oscillator::pulseWidth> },
    { PulseWidth2,      "PulseWidth2",      0.5f, ofOscillator<1, &Oscillator::pulseWidth> },
    Attribute { HardSync, nullptr, -1.0f, attribute::onAboveHalf<&WaveSynth::hardSync> }.savedAs ("HardSync")
};

WaveSynth::WaveSynth (MainController* controller, const juce::String& id, int numVoices)
    : ModulatorSynth (controller, id, numVoices)
{
    modChains.addChain (*this, "Mix Modulation");
    modChains.addChain (*this, "Osc2 Pitch Modulation", Modulation::PitchMode);
    finaliseModulationChains();

    getOwnRecord (MixModulation).expandVoiceValues = true;
    getOwnRecord (Osc2PitchModulation).expandVoiceValues = true;
    getOwnRecord (MixModulation).getChain().setColour (juce::Colour (0xff4d54b3));

    addAttributes (attributes);
    editorStateIds.add ("MixChainShown");
    valueConverter = [] (float value) { return 2.0f * value - 1.0f; };

    for (int i = 0; i < numVoices; ++i)
        addVoice (new WaveSynthVoice (*this));

    addSound (new WaveSound());
    insertDefaultEnvelope();
}

void WaveSynth::attributeChanged (int)
{
    for (auto& oscillator : oscillators)
    {
        oscillator.pulseWidth = juce::jlimit (0.0f, 1.0f, oscillator.pulseWidth.get());

        if (const int number = oscillator.waveformNumber; number >= 1 && number <= static_cast<int> (std::size (waveformChoices)))
            oscillator.playedWaveformNumber = number;
    }

    waveformHasChanged();
}

WaveformBroadcaster::Table WaveSynth::getWaveformTableValues (int displayIndex)
{
    const auto& choice = waveformChoices[oscillators[displayIndex == 1].playedWaveformNumber - 1];
    return { (WaveTables::get().*choice.picture).data(), WaveTables::size, 1.0f };
}

} // namespace orva
