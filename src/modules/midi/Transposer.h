#pragma once

#include "core/midi/MidiProcessor.h"

namespace orva
{

/** Shifts the notes that its synthesiser plays. They keep their number, so that note-offs find them. */
class Transposer : public MidiProcessor
{
public:
    enum SpecialParameters
    {
        TransposeAmount = 0    // semitones
    };

    Transposer (MainController*, const juce::String& id);

    juce::Identifier getType() const override       { return "Transposer"; }
    juce::String getDescription() const override    { return "Transposes all midi note messages by the specified amount."; }

    void processEvent (OrvaEvent&) override;

private:
    static const Attribute attributes[];

    Relaxed<int> transposeAmount { 0 };
};

} // namespace orva
