#include "scripting/engine/api/ApiBinding.h"
#include "base/debug/ScriptComplaint.h"

namespace orva::script
{

/** As juce::String reads it: what follows the digits, such as a unit, doesn't count. */
static bool beginsWithNumber (const juce::String& text)
{
    const auto digits = text.trimStart().trimCharactersAtStart ("+-");
    return juce::CharacterFunctions::isDigit (digits[0]) || (digits[0] == '.' && juce::CharacterFunctions::isDigit (digits[1]));
}

void checkNumber (const juce::var& value)
{
    if (! ScriptComplaint::isListening())
        return;

    if (const auto text = isString (value) ? value.toString() : juce::String(); text.isNotEmpty() && ! beginsWithNumber (text))
        ScriptComplaint::add ([&] { return "A number belongs here, and not " + text.quoted(); });
    else if (isArray (value) || (isObject (value) && value.getObject() != nullptr))
        ScriptComplaint::add ([&] { return juce::String ("A number belongs here, and not an ") + (isArray (value) ? "array" : "object"); });
}

void checkBool (const juce::var& value)
{
    if (! ScriptComplaint::isListening())
        return;

    if (const auto text = value.toString(); text.isNotEmpty() && ! beginsWithNumber (text) && ! juce::StringArray ("true", "false", "yes", "no").contains (text.trim(), true))
        ScriptComplaint::add ([&] { return "true or false belongs here, and not " + text.quoted(); });
}

void tellOfRange (const juce::var& number, int lowest, int highest)
{
    ScriptComplaint::add ([&]
    {
        return highest < lowest ? "There is no number " + number.toString() + " here, nor any other"
                                : "A number from " + juce::String (lowest) + " to " + juce::String (highest) + " belongs here, and not " + number.toString();
    });
}

} // namespace orva::script
