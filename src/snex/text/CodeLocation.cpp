/*
 * Keeps a line number in step with a position in the text, and throws that place with a message.
 */
#include "snex/text/CodeLocation.h"

#include <algorithm>

namespace snex::jit::ParserHelpers
{

void CodeLocation::throwError (const juce::String& message) const
{
    throw Error { message, *this };
}

void CodeLocation::moveTo (const char* place) noexcept
{
    // Counts only newlines passed, so `place` mustn't lie before the current position.
    line += (int) std::count (static_cast<const char*> (location.getAddress()), place, '\n');
    location = juce::CharPointer_UTF8 (place);
}

juce::String CodeLocation::Error::toString() const
{
    return "Line " + juce::String (location.getLineNumber()) + ": " + errorMessage;
}

} // namespace snex::jit::ParserHelpers
