/*
 * Draws the curve, its points and the position ruler of a table editor in two styles. The flat
 * style takes its colours from the editor and fills the whole background, while the pale one uses
 * fixed translucent colours and lets the background show through. The drawing methods keep no
 * state, so whatever varies comes in as an argument. The point methods of both styles go through
 * one helper, which keeps their squares the same size.
 */
#include "ui/widgets/OutlinedPath.h"
#include "ui/widgets/TableEditor.h"

namespace orva
{

/** The square inside a point's area, which leaves room for the mouse to catch it. */
static juce::Rectangle<float> getPointSquare (juce::Rectangle<float> area)
{
    // An area 14 pixels wide gives a square of 8.
    return area.reduced (3.0f);
}

// A share of the square's width, so the corners keep their shape at any point size.
static constexpr float pointRoundness = 0.2f;

//==============================================================================
void TableEditor::FlatTableLookAndFeel::drawTablePath (juce::Graphics& g, TableEditor& editor, juce::Path& path, juce::Rectangle<float>, float lineThickness)
{
    // Has to come first, as it covers the whole clip region.
    g.fillAll (editor.findColour (bgColour));
    g.setColour (editor.findColour (fillColour));
    g.fillPath (path);
    g.setColour (editor.findColour (lineColour));
    g.strokePath (path, juce::PathStrokeType (lineThickness));
}

void TableEditor::FlatTableLookAndFeel::drawTablePoint (juce::Graphics& g, TableEditor& editor, juce::Rectangle<float> area, bool, bool, bool)
{
    const auto square = getPointSquare (area);
    g.setColour (editor.findColour (lineColour));
    g.fillRoundedRectangle (square, pointRoundness * square.getWidth());
}

void TableEditor::FlatTableLookAndFeel::drawTableRuler (juce::Graphics& g, TableEditor& editor, juce::Rectangle<float> area, float lineThickness, double position)
{
    // Only the size of the area is used, so it has to start at the origin.
    const auto x = area.getWidth() * (float) position;
    g.setColour (editor.findColour (rulerColour));
    g.drawLine (x, 0.0f, x, area.getHeight(), lineThickness);
}

//==============================================================================
void TableEditor::OrvaTableLookAndFeel::drawTablePath (juce::Graphics& g, TableEditor&, juce::Path& path, juce::Rectangle<float> area, float)
{
    g.setColour (juce::Colour (0x19d3d3d3));
    g.drawRect (area, 1.0f);
    drawOutlinedPath (g, path, (int) area.getWidth(), (int) area.getHeight(), true);
}

void TableEditor::OrvaTableLookAndFeel::drawTablePoint (juce::Graphics& g, TableEditor&, juce::Rectangle<float> area, bool, bool hover, bool)
{
    const auto square = getPointSquare (area);
    const auto corner = pointRoundness * square.getWidth();

    g.setColour (juce::Colour (0x4cffffff));
    g.drawRoundedRectangle (square, corner, hover ? 2.0f : 1.0f);
    g.setColour (juce::Colour (0x33ffffff));
    g.fillRoundedRectangle (square, corner);
}

void TableEditor::OrvaTableLookAndFeel::drawTableRuler (juce::Graphics& g, TableEditor&, juce::Rectangle<float> area, float, double position)
{
    const auto x = area.getWidth() * (float) position;

    g.setColour (juce::Colour (0x0cd3d3d3));
    // At x = 100 the glow runs from 95 to 105; at position 0 only the 5 pixels right of the ruler
    // are filled.
    g.fillRect (juce::jmax (0.0f, x - 5.0f), 0.0f, position == 0.0 ? 5.0f : 10.0f, area.getHeight());
    g.setColour (juce::Colour (0x99ffffff));
    g.drawLine (x, 0.0f, x, area.getHeight(), 0.5f);
}

} // namespace orva
