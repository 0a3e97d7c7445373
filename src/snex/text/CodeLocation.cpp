#include "snex/text/CodeLocation.h"

#include <algorithm>

namespace snex::jit::ParserHelpers
{

void CodeLocation::throwError (const juce::String& message) const
{
    throw Error { message, *this };
}

int CodeLocation::getLineNumber() const noexcept
{
    return 1 + (int) std::count (program.getCharPointer().getAddress(), location.getAddress(), '\n');
}

juce::String CodeLocation::Error::toString() const
{
    return "Line " + juce::String (location.getLineNumber()) + ": " + errorMessage;
}

} // namespace snex::jit::ParserHelpers
