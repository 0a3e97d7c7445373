#pragma once

#include "scripting/engine/lang/CodeLocation.h"

namespace orva::script
{

/** What juce::var does with arrays and objects, for values that scripts have built: they may contain themselves. Beyond 200
    levels these functions throw a juce::String. */

/** Equality as juce::var has it: arrays by their elements, objects by identity, anything else after conversion. */
bool isEqual (const juce::var&, const juce::var&);

/** The same for a node, which turns the text into an Error with its place. */
bool isEqual (const juce::var&, const juce::var&, const CodeLocation&);

/** A copy whose arrays and plain objects are copies too. */
juce::var cloneDeeply (const juce::var&);

/** Over several lines. */
juce::String toJson (const juce::var&, int maxDecimalPlaces = 15);

/** For files: what JSON doesn't know becomes null. */
juce::String toStoredJson (const juce::var&, int maxDecimalPlaces = 15, bool allOnOneLine = false);

} // namespace orva::script
