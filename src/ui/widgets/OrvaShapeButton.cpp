#include "ui/widgets/OrvaShapeButton.h"

namespace orva
{

OrvaShapeButton::OrvaShapeButton (const juce::String& name, juce::Button::Listener* listener, const PathFactory& factory, const juce::String& offName)
    : juce::ShapeButton (name, {}, {}, {})
    , onPath (factory.createPath (name))
    , offPath (offName.isEmpty() ? onPath : factory.createPath (offName))
{
    if (listener != nullptr)
        addListener (listener);

    refreshShapeAndColours();
}

void OrvaShapeButton::setToggleStateAndUpdateIcon (bool shouldBeOn, bool forceUpdate)
{
    if (! forceUpdate && getToggleState() == shouldBeOn)
        return;

    setToggleState (shouldBeOn, juce::dontSendNotification);
    refreshShapeAndColours();
}

void OrvaShapeButton::refreshShapeAndColours()
{
    const auto isOn = getToggleState();
    const auto white = juce::Colours::white;

    if (isOn)
        setColours (onColour.withAlpha ((juce::uint8) 0xcc), onColour, onColour);
    else
        setColours (white.withAlpha ((juce::uint8) 0x7f), white.withAlpha ((juce::uint8) 0xcc), white);

    setShape (isOn ? onPath : offPath, false, true, true);
    repaint();
}

} // namespace orva
