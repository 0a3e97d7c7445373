#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva::packer
{

/** Makes a bank for the module that plays wavetables, of WAV files that hold a single cycle each, from the first table to the last.

    Each key has a set of its own, with as many harmonics as can be heard there: more would come back as noise. Throws std::runtime_error with a text
    for the user. */
juce::ValueTree makeWavetableBank (const juce::Array<juce::File>& cycles);

} // namespace orva::packer
