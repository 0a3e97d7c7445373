#pragma once

#include "core/data/LookupTableProcessor.h"
#include "core/modulation/VoiceStartModulator.h"

namespace orva
{

/** A new random value for each note, evenly spread or shaped by a table. */
class RandomModulator : public VoiceStartModulator,
                        public LookupTableProcessor
{
public:
    enum SpecialParameters
    {
        UseTable = 0
    };

    RandomModulator (MainController*, const juce::String& id, int numVoices, Mode);

    juce::Identifier getType() const override       { return "Random"; }
    juce::String getName() const override           { return "Random Modulator"; }
    juce::String getDescription() const override    { return "Creates a random modulation value at voice start."; }

    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;

    float calculateVoiceStartValue (const OrvaEvent&) override;

    Table* getTable (int) const override            { return &table; }

private:
    static const Attribute attributes[];

    mutable MidiTable table;
    Relaxed<bool> useTable { false };
    juce::Random generator;
};

} // namespace orva
