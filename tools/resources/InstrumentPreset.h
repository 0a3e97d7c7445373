#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva
{

/** Reads the text of preset.xml: the module tree of an instrument, as its maker writes it.

    What it leaves out is as in a new module: attributes, and the chains that every module of a type has. So nothing in the result is left to the
    rules by which old projects are read. What is no module, no attribute or no XML is added to the mistakes, with its line,
    and so is a script without the functions that its module calls. */
juce::ValueTree readInstrumentPreset (const juce::String& text, const juce::ValueTree& scripts, juce::StringArray& mistakes);

} // namespace orva
