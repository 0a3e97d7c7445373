#pragma once

#include "core/data/SliderPackProcessor.h"
#include "core/modulation/VoiceStartModulator.h"

namespace orva
{

/** A value of its own for each key, drawn by hand. */
class ArrayModulator : public VoiceStartModulator,
                       public SliderPackProcessor
{
public:
    ArrayModulator (MainController*, const juce::String& id, int numVoices, Mode);

    juce::Identifier getType() const override       { return "ArrayModulator"; }
    juce::String getDescription() const override    { return "Creates a modulation signal from an array (note-number based)."; }

    /** Attribute i is the value of key i. */
    float getAttribute (int index) const override                  { return values.getValue (index); }
    void setInternalAttribute (int index, float value) override;

    float calculateVoiceStartValue (const OrvaEvent&) override;

    SliderPackData* getSliderPackData (int) override               { return &values; }
    const SliderPackData* getSliderPackData (int) const override   { return &values; }

private:
    SliderPackData values;
};

} // namespace orva
