#include "scripting/engine/lang/Error.h"

namespace orva::script
{

CodeLocation::LineAndColumn CodeLocation::getLineAndColumn() const
{
    LineAndColumn result;
    const auto* text = source->text.toRawUTF8();

    for (int i = 0; i < position && text[i] != 0; ++i)
    {
        if (text[i] == '\n')
            result = { result.line + 1, 1 };
        else if ((text[i] & 0xc0) != 0x80)      // not within a character
            ++result.column;
    }

    return result;
}

juce::String CodeLocation::toString (const juce::String& mainScript) const
{
    const auto place = getLineAndColumn();
    return (source->fileName.isNotEmpty() ? source->fileName : mainScript) + ":" + juce::String (place.line) + ":" + juce::String (place.column);
}

void CodeLocation::throwError (const juce::String& message) const
{
    throw Error (message, *this);
}

//==============================================================================
Error::Error (const juce::String& text, const CodeLocation& location)
    : charPosition (location.position), message (text), locationName (location.source->fileName)
{
    const auto place = location.getLineAndColumn();
    line = place.line;
    column = place.column;
}

juce::String Error::getLocationString() const
{
    if (locationName.isNotEmpty() && ! locationName.contains ("()"))
        return locationName + " (" + juce::String (line) + ")";

    return "Line " + juce::String (line) + ", column " + juce::String (column);
}

} // namespace orva::script
