#include "base/checked/XmlLines.h"

#include "base/checked/CheckedXml.h"

namespace orva::checked
{

static const juce::Identifier lines (linesAttribute);

juce::Result readXmlWithLines (const juce::String& text, juce::ValueTree& result)
{
    std::unique_ptr<juce::XmlElement> xml;
    const auto parsed = parseXmlWithLines (text, xml);

    if (parsed.wasOk())
        result = juce::ValueTree::fromXml (*xml);

    return parsed;
}

int getLine (const juce::ValueTree& element, const juce::Identifier& attribute)
{
    const auto numbers = juce::StringArray::fromTokens (element[lines].toString(), false);
    int index = 0;

    for (int i = 0; i < element.getNumProperties() && element.getPropertyName (i) != lines; ++i)
        if (element.getPropertyName (i) == attribute)
            index = i + 1;

    return numbers[index].getIntValue();
}

juce::StringArray getAttributeNames (const juce::ValueTree& element)
{
    juce::StringArray names;

    for (int i = 0; i < element.getNumProperties(); ++i)
        if (element.getPropertyName (i) != lines)
            names.add (element.getPropertyName (i).toString());

    return names;
}

void removeLines (juce::ValueTree element)
{
    element.removeProperty (lines, nullptr);

    for (const auto& child : element)
        removeLines (child);
}

} // namespace orva::checked
