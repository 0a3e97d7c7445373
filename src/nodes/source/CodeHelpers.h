#pragma once

#include <juce_core/juce_core.h>

namespace scriptnode::CodeHelpers
{

/** A number as source text and labels show it: "3.0", "0.25". */
juce::String formatDouble (double value);

} // namespace scriptnode::CodeHelpers
