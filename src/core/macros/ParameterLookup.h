#pragma once

#include "core/tree/Processor.h"

namespace orva
{

/** The attribute with this name, or -1. A control may be called as an attribute that its module has anyway: the expected one comes first. */
int findParameterIndex (const Processor&, const juce::String& parameterName, int expectedIndex = -1);

/** The attribute that was saved with this name and index, or -1 when it is gone. Only controls of scripts can be: other modules keep
    their attributes, and what is connected to one may have a name of its own. */
int findSavedParameter (const Processor&, const juce::String& parameterName, int savedIndex);

} // namespace orva
