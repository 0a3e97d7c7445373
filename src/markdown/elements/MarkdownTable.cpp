#include "markdown/elements/MarkdownTable.h"
#include "markdown/layout/MarkdownHtml.h"

namespace orva
{

static constexpr auto tableGap = 10.0f, cellInset = 8.0f;

MarkdownParser::MarkdownTable::MarkdownTable (MarkdownParser& parser, Row headerToUse, std::vector<int> widths, std::vector<Row> rowsToUse)
    : Element (parser)
    , header (std::move (headerToUse))
    , columnWidths (std::move (widths))
    , rows (std::move (rowsToUse))
{
    for (const auto& cell : header.cells)
        hyperLinks.addArray (cell.cellLinks);

    for (const auto& row : rows)
        for (const auto& cell : row.cells)
            hyperLinks.addArray (cell.cellLinks);
}

int MarkdownParser::MarkdownTable::getColumnWidth (size_t column) const
{
    return column < columnWidths.size() ? columnWidths[column] : 0;
}

//==============================================================================
void MarkdownParser::MarkdownTable::layOutCell (Cell& cell, float y)
{
    const auto textWidth = cell.area.getWidth() - 2.0f * cellInset;
    auto height = 0.0f;

    if (cell.imageLink.isValid())
    {
        cell.image = parent.getImage (cell.imageLink, textWidth - 4.0f);
        height = (float) cell.image.getHeight();
    }
    else
    {
        cell.layout = MarkdownLayout (cell.content, textWidth, parent.getStyleData());
        height = cell.layout.getHeight();
        cell.layout.addYOffset (cellInset + parent.getStyleData().getFont().getAscent());
        cell.layout.addXOffset (cellInset + cell.area.getX());
        cell.layout.updateLinkAreas (cell.cellLinks, { 0.0f, (float) getTopMargin() + tableGap + y });
        hyperLinks.addArray (cell.cellLinks);
    }

    cell.area.setHeight (height + 2.0f * cellInset);
}

void MarkdownParser::MarkdownTable::layOutRow (Row& row, float width, float y)
{
    auto totalShares = 0.0f, sharedWidth = width, x = 0.0f;
    row.height = 0.0f;

    for (const auto column : columnWidths)
    {
        if (column > absoluteWidth)
            sharedWidth = juce::jmax (0.0f, sharedWidth - (float) (column - absoluteWidth));
        else
            totalShares += (float) column;
    }

    for (size_t i = 0; i < row.cells.size(); ++i)
    {
        const auto column = getColumnWidth (i);
        const auto cellWidth = column > absoluteWidth ? (float) (column - absoluteWidth)
                             : column > 0 ? (float) column / totalShares * sharedWidth : 0.0f;

        auto& cell = row.cells[i];
        cell.area = { x, 0.0f, cellWidth, 0.0f };
        layOutCell (cell, y);
        row.height = juce::jmax (row.height, cell.area.getHeight());
        x += cellWidth;
    }

    for (auto& cell : row.cells)
        cell.area.setHeight (row.height);
}

float MarkdownParser::MarkdownTable::layOut (float width)
{
    hyperLinks.clearQuick();
    layOutRow (header, width, 0.0f);
    auto y = header.height;

    for (auto& row : rows)
    {
        layOutRow (row, width, y);
        y += row.height;
    }

    return y + 2.0f * tableGap;
}

//==============================================================================
void MarkdownParser::MarkdownTable::draw (juce::Graphics& g, juce::Rectangle<float> area)
{
    const auto setLineColour = [&] { g.setColour (juce::Colours::grey.withAlpha ((juce::uint8) 0x33)); };

    area.removeFromTop (tableGap);
    area.removeFromBottom (tableGap);
    setLineColour();
    g.fillRect (area);

    const auto headerArea = area.removeFromTop (header.height);
    g.fillRect (headerArea);

    const auto drawColumnLine = [&] (float x) { g.fillRect ((float) (int) x, area.getY(), 1.0f, area.getHeight()); };
    drawColumnLine (area.getX());

    for (size_t i = 0; i + 1 < header.cells.size(); ++i)
        drawColumnLine (area.getX() + header.cells[i].area.getRight());

    drawColumnLine (area.getRight() - 1.0f);
    drawCells (g, header, headerArea.getPosition());

    for (const auto& row : rows)
    {
        const auto rowArea = area.removeFromTop (row.height);

        if (! g.clipRegionIntersects (rowArea.getSmallestIntegerContainer().expanded (1)))
            continue;

        drawCells (g, row, rowArea.getPosition());
        setLineColour();
        g.fillRect (rowArea.getX(), (float) (int) rowArea.getBottom(), rowArea.getWidth(), 1.0f);
    }
}

void MarkdownParser::MarkdownTable::drawCells (juce::Graphics& g, const Row& row, juce::Point<float> origin) const
{
    for (const auto& cell : row.cells)
    {
        if (! cell.imageLink.isValid())
        {
            cell.layout.draw (g, origin);
            continue;
        }

        const auto free = cell.area.getBottomRight() - cell.area.getTopLeft() - juce::Point<int> (cell.image.getWidth(), cell.image.getHeight()).toFloat();
        const auto position = (cell.area.getTopLeft() + origin + free / 2.0f);
        g.setOpacity (1.0f);
        g.drawImageAt (cell.image, (int) position.x, (int) position.y);
    }
}

//==============================================================================
void MarkdownParser::MarkdownTable::addImageLinks (juce::Array<MarkdownLink>& links)
{
    const auto addFrom = [&] (const Row& row)
    {
        for (const auto& cell : row.cells)
            if (cell.imageLink.isValid())
                links.add (cell.imageLink);
    };

    addFrom (header);

    for (const auto& row : rows)
        addFrom (row);
}

juce::String MarkdownParser::MarkdownTable::generateHtml() const
{
    using namespace markdownHtml;
    int linkCounter = 0;

    const auto createCells = [&] (const Row& row, bool withImages)
    {
        juce::MemoryOutputStream html;

        for (const auto& cell : row.cells)
        {
            const auto image = "src=\"" + cell.imageLink.toString (MarkdownLink::Format::HtmlHref) + "\"";
            html << createHtmlTag (withImages && cell.imageLink.isValid() ? createHtmlTag ({}, "img", image)
                                                                          : styledTextToHtml (cell.content, linkCounter), "td");
        }

        return juce::String (html.toUTF8());
    };

    juce::MemoryOutputStream html;
    html << createHtmlTag (createCells (header, false), "thead");

    for (const auto& row : rows)
        html << createHtmlTag (createCells (row, true), "tr");

    return createHtmlTag (html.toUTF8(), "table");
}

} // namespace orva
