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
    juce::String getName() const override           { return "Pitch Wheel Modulator"; }
    juce::String getDescription() const override    { return "Creates a monophonic modulation signal from the pitch-wheel"; }

    void handleOrvaEvent (const OrvaEvent&) override;
    void calculateBlock (int startValue, int numValues) override;

    Table* getTable (int) const override            { return &table; }

private:
    static const Attribute attributes[];

    mutable MidiTable table;
    Relaxed<bool> inverted { false };
    float inputValue = 0.5f;    // audio thread
};

} // namespace orva
