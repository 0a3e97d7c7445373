#pragma once

#include "scripting/engine/lang/CodeLocation.h"

namespace orva::script
{

class RootObject;

/** Thrown when a script cannot be parsed or has to stop: a message with its place. */
struct Error
{
    Error() = default;
    Error (const juce::String& text, const CodeLocation&);

    int charPosition = 0;
    int line = 0, column = 0;           /**< both count from 1 */
    juce::String message;
    juce::String locationName;          /**< the included file, or empty for the main script */

    /** "file (line)", or "Line 3, column 5" in the main script. */
    juce::String getLocationString() const;

    /** The same with a tab at its end, by which the console finds the place. */
    juce::String getEncodedLocation() const     { return getLocationString() + "\t"; }

    /** The text for the console. `callbackId` names what was running: a callback, "onInit", or "function" for a call from
        native code. */
    juce::String toString (const RootObject&, const juce::Identifier& callbackId);
};

} // namespace orva::script
