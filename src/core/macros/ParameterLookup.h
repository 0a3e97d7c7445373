#pragma once

#include "core/tree/Processor.h"

namespace orva
{

/** The attribute with this name, or -1. Controls of a script's interface count as its module's parameters. */
int findParameterIndex (const Processor&, const juce::String& parameterName);

} // namespace orva
