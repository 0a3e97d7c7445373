#pragma once

#include "core/data/LookupTableProcessor.h"
#include "core/modulation/VoiceStartModulator.h"

namespace orva
{

/** The velocity of the note, as it is or through an inversion, a curve and a decibel scale, in this order. */
class VelocityModulator : public VoiceStartModulator,
                          public LookupTableProcessor
{
public:
    enum SpecialParameters
    {
        Inverted = 0,
        UseTable,
        DecibelMode
    };

    VelocityModulator (MainController*, const juce::String& id, int numVoices, Mode);

    juce::Identifier getType() const override       { return "Velocity"; }
    juce::String getDescription() const override    { return "Creates a modulation value from the velocity of a incoming message."; }

    float calculateVoiceStartValue (const OrvaEvent&) override;

    Table* getTable (int) const override            { return &table; }

private:
    static const Attribute attributes[];

    bool isTableInUse() const override              { return useTable; }

    mutable MidiTable table;
    Relaxed<bool> inverted { false }, useTable { false }, decibelMode { false };
};

} // namespace orva
