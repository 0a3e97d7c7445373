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
    juce::String getDescription() const override    { return "Creates a random modulation value at voice start."; }

    float calculateVoiceStartValue (const OrvaEvent&) override;

    Table* getTable (int) const override            { return &table; }

private:
    static const Attribute attributes[];

    bool isTableInUse() const override              { return useTable; }

    mutable MidiTable table;
    Relaxed<bool> useTable { false };
    juce::Random generator;
};

} // namespace orva
