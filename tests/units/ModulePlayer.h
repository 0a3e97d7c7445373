#pragma once

#include "core/synth/ModulatorSynthChain.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/units/Table.h"

namespace orva::units
{

/** A module in an instrument that a host plays. Effects and modulators work on a synthesiser whose notes sound like the player's input, so that a
    modulator is what comes out of a constant one. */
class ModulePlayer : public Player
{
public:
    enum class Place { level, pitch };      // in the latter, modulators bend a sine

    ModulePlayer (const juce::String& type, double rate, int blockSize, Place = Place::level);

    /** An attribute by its name, or "#1" for a hidden one. Besides: "Intensity" of a modulator, the "Tempo of host", a constant in one of the module's
        chains, and a property of the sampler's sample. */
    void set (const juce::String& setting, double value) override;
    void send (const juce::MidiMessage& message) override    { midi.addEvent (message, 0); }

    Processor& getModule() const noexcept    { return *module; }

private:
    void process (juce::AudioBuffer<float>&) override;
    void addModule (const juce::String& type, Place);
    void giveSound();

    test::HeadlessInstance instance;
    ModulatorSynthChain& root;
    Processor* module = nullptr;
    const juce::AudioBuffer<float>* input = nullptr;
    juce::MidiBuffer midi;
    bool isPrepared = false;
};

} // namespace orva::units
