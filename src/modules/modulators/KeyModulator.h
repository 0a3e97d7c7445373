#pragma once

#include "core/data/LookupTableProcessor.h"
#include "core/modulation/VoiceStartModulator.h"

namespace orva
{

/** A value for each key, set one by one or drawn as a curve over all notes. */
class KeyModulator : public VoiceStartModulator,
                     public LookupTableProcessor
{
public:
    enum SpecialParameters
    {
        KeyMode = 0,
        NumberMode    // registered, without a function
    };

    enum TableIndex
    {
        KeyTable = 0,
        CurveTable
    };

    KeyModulator (MainController*, const juce::String& id, int numVoices, Mode);

    juce::Identifier getType() const override       { return "KeyNumber"; }
    juce::String getDescription() const override    { return "Creates a modulation value based on the note-number."; }

    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;

    /** Shows the key that is held, negative once it was released, as the module's input value. */
    void handleOrvaEvent (const OrvaEvent&) override;
    float calculateVoiceStartValue (const OrvaEvent&) override;

    /** The key table, the curve, or at index 2 the one in use. */
    Table* getTable (int index) const override;
    int getNumTables() const override               { return 2; }

private:
    static const Attribute attributes[];

    mutable DiscreteTable keyTable;
    mutable MidiTable curveTable;
    Relaxed<int> keyMode { KeyTable };
};

} // namespace orva
