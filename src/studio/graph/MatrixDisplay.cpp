/*
 * Draws the routing of a node as a grid and changes it by mouse. The matrix itself is the only
 * model, read afresh for painting and for clicks, and both use the same cell geometry, so what is
 * drawn is what can be hit. A text of the last known routing tells update whether a repaint is
 * due.
 */
#include "studio/graph/MatrixDisplay.h"

#include "base/text/EmbeddedFonts.h"
#include "studio/graph/UserEdit.h"

namespace scriptnode
{

static constexpr int labelWidth = 24, labelHeight = 18;

MatrixDisplay::MatrixDisplay (NodeBase& n, RoutableProcessor::MatrixData& m) : node (&n), matrix (m) {}

// A text to compare states by. Two sources going to their own channels without a second
// destination, with two channels out, give "0/-1 1/-1 2".
juce::String MatrixDisplay::describe() const
{
    juce::String text;

    for (int i = 0; i < matrix.getNumSourceChannels(); ++i)
        text << matrix.getConnection (i) << "/" << matrix.getSend (i) << " ";

    return text << matrix.getNumDestinationChannels();
}

void MatrixDisplay::update()
{
    // Comparing first makes repeated calls cheap, as an unchanged matrix causes no repaint.
    if (auto now = describe(); now != shown)
    {
        shown = std::move (now);
        repaint();
    }
}

// Cells are square, at most 32, and centred beside the labels. For 2 by 2 channels in 200 x 100
// the size is min(32, 88, 41) = 32 and left is (200 - 24 - 64) / 2 + 24 = 80.
juce::Rectangle<int> MatrixDisplay::getCell (int source, int destination) const
{
    constexpr auto largest = 32;
    const auto numRows = matrix.getNumSourceChannels(), numColumns = matrix.getNumDestinationChannels();
    const auto size = juce::jmin (largest, (getWidth() - labelWidth) / numColumns, (getHeight() - labelHeight) / numRows);
    const auto left = (getWidth() - labelWidth - size * numColumns) / 2 + labelWidth;
    return { left + destination * size, labelHeight + source * size, size, size };
}

void MatrixDisplay::paint (juce::Graphics& g)
{
    g.setFont (orva::EmbeddedFonts::getRegularFont (13.0f));

    for (int source = 0; source < matrix.getNumSourceChannels(); ++source)
    {
        const auto first = getCell (source, 0);
        g.setColour (juce::Colours::white.withAlpha (0.6f));
        g.drawText (juce::String (source + 1), first.withX (first.getX() - labelWidth).withWidth (labelWidth - 4), juce::Justification::centredRight);

        for (int destination = 0; destination < matrix.getNumDestinationChannels(); ++destination)
        {
            const auto cell = getCell (source, destination);

            if (source == 0)
            {
                g.setColour (juce::Colours::white.withAlpha (0.6f));
                g.drawText (juce::String (destination + 1), cell.withY (0).withHeight (labelHeight), juce::Justification::centred);
            }

            // The connection is tested first, so its colour wins if the send goes to the same
            // channel.
            g.setColour (juce::Colour (matrix.getConnection (source) == destination ? 0xff90ffb1 : matrix.getSend (source) == destination ? 0xff9fb6c8 : 0xff333333));
            g.fillRoundedRectangle (cell.reduced (2).toFloat(), 2.0f);
        }
    }
}

// Both buttons toggle: clicking the current destination clears it. A source has a single send, so
// a right-click elsewhere in its row moves it.
void MatrixDisplay::mouseDown (const juce::MouseEvent& event)
{
    for (int source = 0; source < matrix.getNumSourceChannels(); ++source)
        for (int destination = 0; destination < matrix.getNumDestinationChannels(); ++destination)
        {
            if (! getCell (source, destination).contains (event.getPosition()))
                continue;

            {
                const UserEdit edit (*node);

                if (event.mods.isRightButtonDown())
                    matrix.setSend (source, matrix.getSend (source) == destination ? -1 : destination);
                else if (matrix.getConnection (source) == destination)
                    matrix.removeConnection (source, destination);
                else
                    matrix.addConnection (source, destination);
            }

            // The block above has ended the edit by now. Cells do not overlap, so the first hit
            // ends the search.
            return update();
        }
}

} // namespace scriptnode
