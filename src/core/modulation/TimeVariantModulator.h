#pragma once

#include <optional>
#include "core/modulation/Modulator.h"
#include "core/modulation/TimeModulation.h"

namespace orva
{

/** Produces one control signal that all voices of its synthesiser share. */
class TimeVariantModulator : public Modulator,
                             public TimeModulation
{
public:
    TimeVariantModulator (MainController*, const juce::String& id, Mode);

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;

    juce::Path getSymbol() const override;

    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;

    Processor* getProcessor() override    { return this; }

    /** Audio thread, for what goes on with the song, at the start of each range: how many values have passed since the last one. Some have when
        the modulator was off, or the instrument silent. What was heard beside the song counts against them. */
    double countMissedValues (int startValue, int numValues) noexcept;

    /** It begins anew with this event, or with the next range. */
    void forgetMissedValues (const OrvaEvent* = nullptr) noexcept;

    /** First value of the range computed last, as it arrives in the chain. For displays. */
    Relaxed<float> blockValue;

private:
    // Audio thread, in seconds
    std::optional<double> endOfRange;       // of what was rendered
    double unheardTime = 0.0;               // that counts already
};

} // namespace orva
