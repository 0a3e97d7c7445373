#pragma once

#include "tools/resources/InstrumentFiles.h"

namespace orva
{

/** Finds the mistakes in what people write for an instrument: each names its file and line. The build, orva_script and the workbench
    all ask here, before they make anything. `preset` becomes the module tree of preset.xml.

    Sample maps that are written in the instrument's own folder are checked with their WAV files; finished ones are right. */
juce::StringArray findMistakes (const juce::File& instrument, const InstrumentTexts&, const juce::File& maps, juce::ValueTree& preset);

} // namespace orva
