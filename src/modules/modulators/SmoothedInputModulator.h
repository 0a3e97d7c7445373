#pragma once

#include "core/data/LookupTableProcessor.h"
#include "core/modulation/TimeVariantModulator.h"
#include "dsp/ControlSmoother.h"

namespace orva
{

/** Base of modulators that follow a value from outside, smoothed and on request shaped by a curve.

    The concrete class owns the table and sets the target value. */
class SmoothedInputModulator : public TimeVariantModulator,
                               public LookupTableProcessor
{
public:
    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void calculateBlock (int startValue, int numValues) override;

protected:
    /** The table is saved under its name while it is in use. */
    SmoothedInputModulator (MainController*, const juce::String& id, Mode, const char* tableName, float initialValue = 1.0f);

    /** Once for each block: the table's displays show where the input stands. */
    void showInput (float input);

    Relaxed<bool> useTable { false };
    Relaxed<float> smoothTime { 200.0f };    // ms
    Relaxed<float> targetValue;

private:
    const juce::Identifier tableId;

    // Audio thread
    ControlSmoother smoother;
    float shownInput = -1.0f;
};

} // namespace orva
