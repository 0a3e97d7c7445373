#pragma once

#include "scripting/engine/lang/CodeLocation.h"

namespace orva::script
{

/** Copies, comparisons and texts of arrays and objects as juce::var makes them, for values that scripts have built: they may contain themselves. Beyond 200
    levels these functions throw a juce::String. */

/** Equality as juce::var has it: arrays by their elements, objects by identity, anything else after conversion. */
bool isEqual (const juce::var&, const juce::var&);

/** For nodes: turns such a text into an Error with their place. */
template <typename Function>
auto atPlace (const CodeLocation& location, Function&& function)
{
    try
    {
        return function();
    }
    catch (const juce::String& message)
    {
        location.throwError (message);
    }
}

/** A copy whose arrays and plain objects are copies too. */
juce::var cloneDeeply (const juce::var&);

constexpr size_t maxTextBytes = 64 << 20;
constexpr int maxArrayLength = 1 << 24;

/** Throws a juce::String before a text is made that no script can mean: one that is joined with itself again and again would take all
    memory before anybody looks at the clock. */
void checkLength (size_t numBytes);

/** With the final 0. juce::String::getNumBytesAsUTF8() reads each character, which takes longer than joining texts. */
inline size_t countBytes (const juce::String& text) noexcept        { return text.getCharPointer().sizeInBytes(); }

/** The data in a value. Functions leave their object, and whatever else isn't data, such as a control, becomes null. */
juce::String toJson (const juce::var&, int maxDecimalPlaces = 15, bool allOnOneLine = false);

/** The same in one line, and without what contains itself. */
juce::String toJsonWithoutLoops (const juce::var&);

/** What these have written, also a single text or number. Void when it can't be read. */
juce::var fromJson (const juce::String&);

} // namespace orva::script
