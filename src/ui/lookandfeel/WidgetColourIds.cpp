/*
 * Writes the default colours into a single widget or a whole look, replacing whatever was set
 * under the same ids.
 */
#include "ui/lookandfeel/WidgetColourIds.h"

namespace orva
{

void WidgetColourIds::setDefaults (juce::Component& widget)
{
    for (const auto& [id, colour] : defaults)
        widget.setColour (id, juce::Colour (colour));
}

void WidgetColourIds::setDefaults (juce::LookAndFeel& look)
{
    for (const auto& [id, colour] : defaults)
        look.setColour (id, juce::Colour (colour));
}

} // namespace orva
