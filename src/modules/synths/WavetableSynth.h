#pragma once

#include "core/data/SliderPackProcessor.h"
#include "core/data/WaveformBroadcaster.h"
#include "core/modulation/ModulationChainBuffer.h"
#include "core/synth/ModulatorSynth.h"

namespace orva
{

class WavetableSound;

/** Plays sets of single periods, between which a modulation chain moves.

    A bank is a value tree with a set for each key, which plays no other one. Banks come with the instrument, and lie as files in the user's
    folder of audio files. */
class WavetableSynth : public ModulatorSynth,
                       public SliderPackProcessor,
                       public WaveformBroadcaster
{
public:
    enum SpecialParameters
    {
        HqMode = numSynthAttributes,    // makes no difference
        LoadedBankIndex                 // from 1, in the order of their paths, the instrument's own first; 0 unloads
    };

    WavetableSynth (MainController*, const juce::String& id, int numVoices);

    juce::Identifier getType() const override       { return "WavetableSynth"; }
    juce::String getDescription() const override    { return "A two-dimensional wavetable synthesiser."; }

    /** Whether a key plays something of this bank. */
    static bool canPlay (const juce::ValueTree& bank)              { return ! createSounds (bank).isEmpty(); }

    /** The gain at each place between the first and the last table. */
    SliderPackData* getSliderPackData (int) override               { return &gains; }
    const SliderPackData* getSliderPackData (int) const override   { return &gains; }

    WaveformValues getWaveformTableValues (int displayIndex) override;

private:
    friend class WavetableSynthVoice;
    using SoundList = juce::ReferenceCountedArray<juce::SynthesiserSound>;

    static const Attribute attributes[];

    enum SpecialChains
    {
        TableIndexModulation = numInternalChains
    };

    void attributeChanged (int index) override;
    static SoundList createSounds (const juce::ValueTree& bank);
    SoundList readBank() const;
    void loadBank();

    Relaxed<bool> hqMode { false };
    Relaxed<int> loadedBankIndex { 0 };
    SliderPackData gains;

    // The note and table of the voice that was started last
    Relaxed<int> displayedNote { -1 }, displayedTable { 0 };
    std::vector<float> displayedValues;    // message thread
    juce::CriticalSection soundLock;       // held while the sounds are exchanged, or read by displays

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (WavetableSynth)
};

} // namespace orva
