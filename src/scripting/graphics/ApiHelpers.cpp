/*
 * Converts script values into JUCE colours, rectangles, points and justifications, and checks
 * script objects for values of the wrong kind and unknown keys. Rectangles and justifications
 * report failures through one helper, which fills the caller's juce::Result or, without one, adds
 * a complaint. After a failure the caller still gets a default, such as an empty rectangle or
 * centred text.
 */
#include "scripting/graphics/ApiHelpers.h"

#include "base/data/FloatSanitizers.h"
#include "base/debug/ScriptComplaint.h"
#include "base/variables/SharedArray.h"
#include "base/variables/SharedProperties.h"

namespace orva::ApiHelpers
{

namespace
{
    // getJustification takes an index from the list of names built out of this table and uses it
    // here, so both need the same order.
    constexpr std::pair<const char*, int> justifications[]
    {
        { "left",           juce::Justification::left },
        { "right",          juce::Justification::right },
        { "top",            juce::Justification::top },
        { "bottom",         juce::Justification::bottom },
        { "centred",        juce::Justification::centred },
        { "centredTop",     juce::Justification::centredTop },
        { "centredBottom",  juce::Justification::centredBottom },
        { "topLeft",        juce::Justification::topLeft },
        { "topRight",       juce::Justification::topRight },
        { "bottomLeft",     juce::Justification::bottomLeft },
        { "bottomRight",    juce::Justification::bottomRight }
    };

    /** Tells the caller, or whoever makes the instrument. */
    template <typename MakeText>
    void fail (juce::Result* result, const MakeText& makeText)
    {
        // The result is written on failure alone: the caller has to start it as ok, and a success
        // doesn't clear an earlier failure.
        if (result != nullptr)
            *result = juce::Result::fail (makeText());
        else
            ScriptComplaint::add (makeText);
    }

    /** The four elements, or none. */
    juce::Array<juce::var> getArea (const juce::var& value, juce::Result* result)
    {
        if (! value.isArray())
        {
            fail (result, [] { return "Rectangle data is not an array"; });
            return {};
        }

        // The size check and the later reads use one copy, so a script that changes its array
        // meanwhile can't take elements away in between.
        auto elements = SharedArray (value).copy();

        if (elements.size() == 4)
            return elements;

        fail (result, [] { return "Rectangle array needs 4 elements"; });
        return {};
    }
}

float getNumber (const juce::var& value)
{
    // Sanitising comes before the limit: jlimit would let a NaN through, and would turn infinity
    // into a million instead of 0. A finite 2.5e7 becomes 1.0e6.
    return juce::jlimit (-1.0e6f, 1.0e6f, FloatSanitizers::sanitizeValue (static_cast<float> (toDouble (value))));
}

juce::Colour colourFromVar (const juce::var& value)
{
    // The cast keeps the low 32 bits, so negative integers work too: -16777216 is 0xFF000000,
    // opaque black.
    if (isInteger (value))
        return juce::Colour (static_cast<juce::uint32> (toInt64 (value)));

    const auto text = value.isString() ? value.toString() : juce::String();
    const auto isHex = text.startsWith ("0x");

    if (value.isDouble() || ! (isHex ? text.substring (2).containsOnly ("0123456789abcdefABCDEF") : text.containsOnly ("-0123456789")))
        ScriptComplaint::add ([&] { return "There is no colour " + value.toString().quoted() + ": it is 0xAARRGGBB, or such as Colours.red"; });

    return juce::Colour (static_cast<juce::uint32> (isHex ? text.getHexValue64() : text.getLargeIntValue()));
}

juce::Rectangle<float> getRectangleFromVar (const juce::var& value, juce::Result* result)
{
    const auto area = getArea (value, result);
    return area.isEmpty() ? juce::Rectangle<float>()
                          : juce::Rectangle<float> (getNumber (area[0]), getNumber (area[1]), getNumber (area[2]), getNumber (area[3]));
}

juce::Rectangle<int> getIntRectangleFromVar (const juce::var& value, juce::Result* result)
{
    const auto area = getArea (value, result);
    return area.isEmpty() ? juce::Rectangle<int>()
                          : juce::Rectangle<int> (toInt (area[0]), toInt (area[1]), toInt (area[2]), toInt (area[3]));
}

juce::Point<float> getPointFromVar (const juce::var& value)
{
    // Anything but exactly two elements ends as (0, 0), after a complaint.
    if (value.isArray())
        if (const auto elements = SharedArray (value).copy(); elements.size() == 2)
            return { getNumber (elements[0]), getNumber (elements[1]) };

    ScriptComplaint::add ([] { return "A point is [x, y]"; });
    return {};
}

//==============================================================================
const juce::StringArray& getJustificationNames()
{
    // Built on the first call and kept, so the returned reference stays valid.
    static const auto names = []
    {
        juce::StringArray list;

        for (auto& justification : justifications)
            list.add (justification.first);

        return list;
    }();

    return names;
}

juce::Justification getJustification (const juce::String& name, juce::Result* result)
{
    const auto index = getJustificationNames().indexOf (name);

    if (index < 0)
        fail (result, [&] { return "Justification not found: " + name + suggestName (name, getJustificationNames()); });

    return index >= 0 ? justifications[index].second : static_cast<int> (juce::Justification::centred);
}

//==============================================================================
juce::NamedValueSet getMembers (const juce::var& value)
{
    auto* object = value.getDynamicObject();
    return object != nullptr ? SharedProperties (*object).copy() : juce::NamedValueSet();
}

bool checkKind (const juce::String& name, const juce::var& value, const juce::var& example)
{
    const auto text = value.toString();
    const auto isSwitch = example.isBool(), isNumber = example.isInt() || example.isInt64() || example.isDouble();
    // A switch takes any value that isn't text, and of texts just these six, in lower case. A
    // number needs a digit somewhere: "12px" passes and "wide" doesn't. With any other kind of
    // example everything is right.
    const auto isRight = isSwitch ? ! value.isString() || juce::StringArray { "true", "false", "yes", "no", "0", "1" }.contains (text)
                                  : ! isNumber || text.containsAnyOf ("0123456789");

    if (! isRight)
        ScriptComplaint::add ([&] { return name + (isSwitch ? " is true or false" : " is a number") + ", and not " + text.quoted(); });

    return isRight;
}

void checkKeys (const juce::var& object, const juce::StringArray& keys, const juce::String& owner)
{
    // An argument that was left out is fine. Without a listener there is no use in looking for
    // unknown keys.
    if (! ScriptComplaint::isListening() || object.isVoid() || object.isUndefined())
        return;

    if (object.getDynamicObject() == nullptr)
        ScriptComplaint::add ([&] { return owner + " takes an object, such as { \"" + keys[0] + "\": ... }"; });

    // A value that isn't an object has no members here, so it gets just the complaint above.
    for (const auto& member : getMembers (object))
        if (const auto name = member.name.toString(); ! keys.contains (name))
            ScriptComplaint::add ([&] { return owner + " has no " + name.quoted() + suggestName (name, keys); });
}

} // namespace orva::ApiHelpers
