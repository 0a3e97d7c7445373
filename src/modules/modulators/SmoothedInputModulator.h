#pragma once

#include "core/data/LookupTableProcessor.h"
#include "core/modulation/TimeVariantModulator.h"
#include "dsp/ControlSmoother.h"

namespace orva
{

/** Base of modulators that follow a value from outside, smoothed and on request shaped by a curve.

    The concrete class owns the table, sets the input and says what becomes of it. */
class SmoothedInputModulator : public TimeVariantModulator,
                               public LookupTableProcessor
{
public:
    void restoreFromValueTree (const juce::ValueTree&) override;

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void calculateBlock (int startValue, int numValues) override;

protected:
    SmoothedInputModulator (MainController*, const juce::String& id, Mode, const char* tableName, float firstInput);

    /** The input through the curve, as both are now. */
    virtual float getTarget() const = 0;

    Relaxed<bool> useTable { false };
    Relaxed<float> smoothTime { 200.0f };    // ms
    Relaxed<float> inputValue;

private:
    bool isTableInUse() const override    { return useTable; }

    std::atomic<bool> startsAnew { true };      // then there is nothing to glide from

    // Audio thread
    ControlSmoother smoother;
    float shownInput = -1.0f;
};

} // namespace orva
