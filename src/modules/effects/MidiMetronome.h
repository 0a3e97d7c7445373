#pragma once

#include "base/threads/WeakReference.h"
#include "core/effects/MasterEffectProcessor.h"
#include "modules/midi/MidiPlayer.h"

namespace orva
{

/** Adds a click on every beat of a MIDI player, an octave higher on the first one of a bar. */
class MidiMetronome : public MasterEffectProcessor,
                      private Processor::DeleteListener
{
public:
    enum Parameters
    {
        Enabled = 0,
        Volume,         // dB
        NoiseAmount     // 0: a sine, 1: noise
    };

    MidiMetronome (MainController*, const juce::String& id);
    ~MidiMetronome() override;

    juce::Identifier getType() const override       { return "MidiMetronome"; }
    juce::String getDescription() const override    { return "A simple metronome that connects to a MIDI player."; }

    bool producesTail() const override              { return false; }
    void clearTail() override;
    void processStereo (juce::AudioBuffer<float>&, int startSample, int numSamples) override;

    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;

private:
    static const Attribute attributes[];

    void connectTo (MidiPlayer*);
    bool connectToSavedPlayer();
    void processorDeleted (Processor*) override     { connectTo (nullptr); }
    void rebuildRequested (bool) override           {}

    /** The beats that the player has played at the end of this block; -1 when it is stopped. */
    double getBeatPosition();
    void addClick (juce::AudioBuffer<float>&, int startSample, int numSamples);

    Relaxed<bool> enabled { false };
    Relaxed<float> volume { 0.25f }, noiseAmount { 0.5f };

    juce::String savedPlayerId;                     // until there is a player with this name
    WeakReference<Processor> connectedPlayer;
    MidiPlayer* player = nullptr;                   // the same for the audio thread; changed with the audio lock held

    // Audio thread
    int lastBeat = -1, beatsPerBar = 4;
    double lastPosition = 0.0;
    double beatsPerQuarter = 1.0, gain = 0.0, phase = 0.0, phaseIncrement = 0.0;
    juce::Random random;
};

} // namespace orva
