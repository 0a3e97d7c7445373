#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** Thrown while samples are loaded, and reported by whoever asked for them. */
struct SampleLoadingError
{
    juce::String fileName, message;

    juce::String getText() const    { return "Error at loading sample " + fileName + ": " + message; }
};

} // namespace orva
