#pragma once

#include "modules/modulators/SmoothedInputModulator.h"

namespace orva
{

/** Follows the pitch wheel, through an optional curve. It rests in the middle. */
class PitchwheelModulator : public SmoothedInputModulator
{
public:
    enum SpecialParameters
    {
        Inverted = 0,
        UseTable,
        SmoothTime    // ms
    };

    PitchwheelModulator (MainController*, const juce::String& id, Mode);

    juce::Identifier getType() const override       { return "PitchWheel"; }
    juce::String getDescription() const override    { return "Creates a monophonic modulation signal from the pitch-wheel"; }

    void handleOrvaEvent (const OrvaEvent&) override;

    Table* getTable (int) const override            { return &table; }

private:
    static const Attribute attributes[];

    float getTarget() const override;

    mutable MidiTable table;
    Relaxed<bool> inverted { false };
};

} // namespace orva
