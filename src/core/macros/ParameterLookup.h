#pragma once

#include "core/tree/Processor.h"

namespace orva
{

/** The attribute with this name, or -1. A control may be called as an attribute that its module has anyway: the expected one comes first. */
int findParameterIndex (const Processor&, const juce::String& parameterName, int expectedIndex = -1);

/** The attribute that was saved with this name and index, or -1 when it is gone. Only controls of scripts can be: other modules keep
    their attributes, and what is connected to one may have a name of its own. */
int findSavedParameter (const Processor&, const juce::String& parameterName, int savedIndex);

//==============================================================================
/** Macros and learned controllers turn a part of an attribute's whole range. A script may give its control another range at any time: then they turn
    the same part of that, and the old one again when the old range is back. Only what was saved with another range than the control's keeps its own.

    So the control is asked once whether this is its range, when it is connected or the values of both are restored. */
bool isRangeOfControl (const Processor*, int attribute, const juce::NormalisableRange<double>& whole);

/** What such a range is now. Any thread. */
void followControl (const Processor*, int attribute, juce::NormalisableRange<double>& whole, juce::NormalisableRange<double>& part);

} // namespace orva
