#include "scripting/graphics/ApiHelpers.h"

#include "base/data/FloatSanitizers.h"
#include "base/variables/SharedArray.h"

namespace orva::ApiHelpers
{

namespace
{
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

    void report (juce::Result* result, const juce::String& errorOrNothing)
    {
        if (result != nullptr)
            *result = errorOrNothing.isEmpty() ? juce::Result::ok() : juce::Result::fail (errorOrNothing);
    }

    /** The four elements, or none. */
    juce::Array<juce::var> getArea (const juce::var& value, juce::Result* result)
    {
        if (! value.isArray())
        {
            report (result, "Rectangle data is not an array");
            return {};
        }

        auto elements = SharedArray (value).copy();

        if (elements.size() == 4)
        {
            report (result, {});
            return elements;
        }

        report (result, "Rectangle array needs 4 elements");
        return {};
    }
}

float getNumber (const juce::var& value)
{
    return juce::jlimit (-1.0e6f, 1.0e6f, FloatSanitizers::sanitizeValue (static_cast<float> (toDouble (value))));
}

juce::Colour colourFromVar (const juce::var& value)
{
    if (isInteger (value))
        return juce::Colour (static_cast<juce::uint32> (toInt64 (value)));

    if (! value.isString())
        return juce::Colour();

    const auto text = value.toString();
    return juce::Colour (static_cast<juce::uint32> (text.startsWith ("0x") ? text.getHexValue64() : text.getLargeIntValue()));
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
    if (value.isArray())
        if (const auto elements = SharedArray (value).copy(); elements.size() == 2)
            return { getNumber (elements[0]), getNumber (elements[1]) };

    return {};
}

//==============================================================================
const juce::StringArray& getJustificationNames()
{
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
    report (result, index >= 0 ? juce::String() : "Justification not found: " + name);
    return index >= 0 ? justifications[index].second : static_cast<int> (juce::Justification::centred);
}

} // namespace orva::ApiHelpers
