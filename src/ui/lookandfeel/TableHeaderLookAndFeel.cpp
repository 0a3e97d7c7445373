/*
 * Paints each column of a table header as a flat block with its name on the left, in the look's
 * public font and colours.
 */
#include "ui/lookandfeel/TableHeaderLookAndFeel.h"
#include "base/text/EmbeddedFonts.h"

namespace orva
{

TableHeaderLookAndFeel::TableHeaderLookAndFeel() : headerFont (EmbeddedFonts::getBoldFont (14.0f)) {}

void TableHeaderLookAndFeel::drawTableHeaderColumn (juce::Graphics& g, juce::TableHeaderComponent&, const juce::String& columnName, int,
                                                    int width, int height, bool, bool, int)
{
    if (width <= 0)
        return;

    g.setColour (columnColour);
    // Leaves one pixel free on the right as a gap between columns: a width of 80 fills 79.
    g.fillRect (0, 0, width - 1, height);
    g.setFont (headerFont);
    g.setColour (columnTextColour);
    g.drawText (columnName, 3, 0, width - 3, height, juce::Justification::centredLeft, true);
}

} // namespace orva
