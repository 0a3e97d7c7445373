#pragma once

#include "core/data/LookupTableProcessor.h"
#include "core/modulation/TimeVariantModulator.h"
#include "dsp/ControlSmoother.h"

namespace orva
{

/** Rests at 1, and plays a curve each time that a MIDI controller moves.

    Instruments rely on two of its ways: a curve takes eight times the ducking time, and the first one begins with the module. */
class CCDucker : public TimeVariantModulator,
                 public LookupTableProcessor
{
public:
    enum SpecialParameters
    {
        CCNumber = 0,
        DuckingTime,      // ms
        SmoothingTime     // ms
    };

    CCDucker (MainController*, const juce::String& id, Mode);

    juce::Identifier getType() const override       { return "CCDucker"; }
    juce::String getDescription() const override    { return "deprecated"; }

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void handleOrvaEvent (const OrvaEvent&) override;
    void calculateBlock (int startValue, int numValues) override;

    Table* getTable (int) const override            { return &table; }

private:
    static const Attribute attributes[];

    mutable SampleLookupTable table;
    Relaxed<int> ccNumber { 1 };
    Relaxed<float> duckingTime { 100.0f }, smoothingTime { 0.0f };

    // Audio thread
    static constexpr double resting = -1.0;
    double position = 0.0;    // in the table
    ControlSmoother smoother;
};

} // namespace orva
