#pragma once

#include <juce_graphics/juce_graphics.h>

/** The icons of the tile layout, drawn in a square of 24. */
namespace orva::TileIcons
{

juce::Path createClose();

/** Points to the right. */
juce::Path createFoldArrow();

/** The grip of a bar between tiles that stand one above the other. */
juce::Path createResizeGrip();

/** A strip with a plus. */
juce::Path createAddRow();
juce::Path createAddColumn();

/** The icon of a menu option, see PanelTypes.h; empty for those without one. */
juce::Path createForOption (int option);

/** A speech bubble with an i, for tooltips. */
juce::Path createInformation();

} // namespace orva::TileIcons
