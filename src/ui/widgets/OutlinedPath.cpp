#include "ui/widgets/OutlinedPath.h"

namespace orva
{

void drawOutlinedPath (juce::Graphics& g, const juce::Path& path, int width, int height, bool drawBorder)
{
    if (drawBorder)
    {
        g.setColour (juce::Colour (0xccd3d3d3));
        g.strokePath (path, juce::PathStrokeType (1.0f));
        g.setColour (juce::Colour (0x19d3d3d3));
        g.drawRect (0, 0, width, height, 1);
    }

    g.setGradientFill ({ juce::Colour (0x88ffffff), 0.0f, 0.0f, juce::Colour (0x11ffffff), 0.0f, (float) height, false });
    g.fillPath (path);

    juce::DropShadow (juce::Colour (drawBorder ? 0x33ffffff : 0x19ffffff), 5, {}).drawForPath (g, path);
}

} // namespace orva
