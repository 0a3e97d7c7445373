#include "ui/tiles/PanelColours.h"

namespace orva
{

PanelColours::PanelColours()
{
    colours.fill (juce::Colours::pink);     // stands out where a panel forgot to set its own
    colours[(size_t) PanelColourId::itemColour3] = juce::Colour (0x99ffffff);
    defaultColours = colours;
}

void PanelColours::setDefault (PanelColourId id, juce::Colour colour)
{
    colours[(size_t) id] = defaultColours[(size_t) id] = colour;
}

//==============================================================================
static juce::String toText (juce::Colour colour)
{
    const auto text = juce::String::toHexString ((int) colour.getARGB());

    // Digits alone would be read as a decimal number.
    return text.length() > 1 && text.containsOnly ("0123456789") ? "0x" + text : text;
}

static juce::Colour fromJson (const juce::var& value, juce::Colour current)
{
    if (value.isString())
    {
        const auto text = value.toString();
        return juce::Colour (text.containsAnyOf ("ABCDEFabcdefx") ? (juce::uint32) text.getHexValue32()
                                                                  : (juce::uint32) text.getLargeIntValue());
    }

    return value.isInt() || value.isInt64() ? juce::Colour ((juce::uint32) (juce::int64) value) : current;
}

juce::var PanelColours::toDynamicObject() const
{
    juce::var object (new juce::DynamicObject());

    for (int i = 0; i < numColours; ++i)
        storePropertyInObject (object, i, toText (colours[(size_t) i]), getDefaultProperty (i));

    return object;
}

void PanelColours::fromDynamicObject (const juce::var& object)
{
    for (int i = 0; i < numColours; ++i)
        colours[(size_t) i] = fromJson (getPropertyWithDefault (object, i), colours[(size_t) i]);
}

juce::var PanelColours::getDefaultProperty (int index) const
{
    return juce::isPositiveAndBelow (index, numColours) ? juce::var (toText (defaultColours[(size_t) index])) : juce::var();
}

juce::Identifier PanelColours::getDefaultablePropertyId (int index) const
{
    static const juce::Identifier ids[] { "bgColour", "textColour", "itemColour1", "itemColour2", "itemColour3" };
    return juce::isPositiveAndBelow (index, numColours) ? ids[index] : juce::Identifier();
}

} // namespace orva
