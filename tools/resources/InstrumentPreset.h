#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva
{

/** Reads the text of preset.xml: the module tree of an instrument, as its maker writes it.

    What it leaves out is as in a new module: attributes, and the chains that every module of a type has. So nothing in the result is left to the
    rules by which old projects are read. Throws with the line when something is no module or no XML, and when an attribute looks
    misspelt. */
juce::ValueTree readInstrumentPreset (const juce::String& text);

} // namespace orva
