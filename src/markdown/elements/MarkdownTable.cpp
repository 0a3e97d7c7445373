#include "markdown/elements/MarkdownTable.h"
#include "markdown/layout/MarkdownHtml.h"

namespace orva
{

static constexpr auto tableGap = 10.0f, cellInset = 8.0f;
static constexpr auto usualShare = 3;      // "---", for cells that have no column

MarkdownParser::MarkdownTable::MarkdownTable (MarkdownParser& parser, Row headerToUse, std::vector<int> widths, std::vector<Row> rowsToUse)
    : Element (parser)
    , header (std::move (headerToUse))
    , columnWidths (std::move (widths))
    , rows (std::move (rowsToUse))
{
    auto numColumns = columnWidths.size();

    const auto add = [&] (const Row& row)
    {
        numColumns = juce::jmax (numColumns, row.cells.size());

        for (const auto& cell : row.cells)
            hyperLinks.addArray (cell.cellLinks);
    };

    add (header);
    std::ranges::for_each (rows, add);
    columnWidths.resize (numColumns, usualShare);
}

//==============================================================================
/** Columns of a fixed width leave some room for the others, and all stay on the page. */
std::vector<float> MarkdownParser::MarkdownTable::getColumnWidths (float pageWidth) const
{
    static constexpr auto smallestShare = 60.0f;
    auto fixedWidth = 0.0f, totalShares = 0.0f, neededWidth = 0.0f;

    for (const auto column : columnWidths)
    {
        if (column > absoluteWidth)
        {
            fixedWidth += (float) (column - absoluteWidth);
            continue;
        }

        totalShares += (float) column;
        neededWidth += smallestShare;
    }

    const auto fixedScale = fixedWidth > 0.0f ? juce::jlimit (0.1f, 1.0f, (pageWidth - neededWidth) / fixedWidth) : 1.0f;
    const auto sharedWidth = juce::jmax (0.0f, pageWidth - fixedScale * fixedWidth);
    std::vector<float> widths;

    for (const auto column : columnWidths)
        widths.push_back (column > absoluteWidth ? fixedScale * (float) (column - absoluteWidth) : (float) column / totalShares * sharedWidth);

    return widths;
}

void MarkdownParser::MarkdownTable::layOutCell (Cell& cell, float y)
{
    const auto textWidth = cell.area.getWidth() - 2.0f * cellInset;
    auto height = 0.0f;

    if (cell.imageLink.isValid())
    {
        if (! cell.picture.isValid())
            cell.picture = parent.getPicture (cell.imageLink);

        cell.picture.layOut (textWidth - 4.0f, cell.imageLink.getExtraData());
        height = (float) cell.picture.getHeight();
    }

    if (! cell.imageLink.isValid() || cell.content.getText().isNotEmpty())
    {
        cell.layout = MarkdownLayout (cell.content, textWidth, parent.getStyleData());
        cell.layout.addYOffset (height + cellInset + parent.getStyleData().getFont().getAscent());
        cell.layout.addXOffset (cellInset + cell.area.getX());
        cell.layout.updateLinkAreas (cell.cellLinks, { 0.0f, (float) getTopMargin() + tableGap + y });
        hyperLinks.addArray (cell.cellLinks);
        height += cell.layout.getHeight();
    }

    cell.area.setHeight (height + 2.0f * cellInset);
}

void MarkdownParser::MarkdownTable::layOutRow (Row& row, const std::vector<float>& widths, float y)
{
    auto x = 0.0f;
    row.height = 0.0f;

    for (size_t i = 0; i < row.cells.size(); ++i)
    {
        auto& cell = row.cells[i];
        cell.area = { x, 0.0f, widths[i], 0.0f };
        layOutCell (cell, y);
        row.height = juce::jmax (row.height, cell.area.getHeight());
        x += widths[i];
    }

    for (auto& cell : row.cells)
        cell.area.setHeight (row.height);
}

float MarkdownParser::MarkdownTable::layOut (float width)
{
    const auto widths = getColumnWidths (width);
    hyperLinks.clearQuick();
    layOutRow (header, widths, 0.0f);
    auto y = header.height;

    for (auto& row : rows)
    {
        layOutRow (row, widths, y);
        y += row.height;
    }

    return y + 2.0f * tableGap;
}

//==============================================================================
void MarkdownParser::MarkdownTable::draw (juce::Graphics& g, juce::Rectangle<float> area)
{
    const auto setLineColour = [&] { g.setColour (juce::Colours::grey.withAlpha ((juce::uint8) 0x33)); };

    drawHighlight (g, area, area.getPosition());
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
        cell.layout.draw (g, origin);
        const auto area = cell.area.withTrimmedBottom (cell.layout.getHeight());
        const juce::Point free (area.getWidth() - (float) cell.picture.getWidth(), area.getHeight() - (float) cell.picture.getHeight());
        cell.picture.drawAt (g, (area.getPosition() + origin + free / 2.0f).toInt());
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

void MarkdownParser::MarkdownTable::searchInContent (const juce::String& searchString)
{
    auto y = tableGap;
    searchResults.clear();

    const auto searchRow = [&] (const Row& row)
    {
        for (const auto& cell : row.cells)
        {
            const auto textY = y + (float) cell.picture.getHeight() + cellInset + parent.getStyleData().getFont().getAscent();

            for (const auto& match : MarkdownLayout::findMatches (cell.content, searchString, cell.area.getWidth() - 2.0f * cellInset))
                searchResults.addWithoutMerging (match.translated (cell.area.getX() + cellInset, textY));
        }

        y += row.height;
    };

    searchRow (header);
    std::ranges::for_each (rows, searchRow);
}

juce::String MarkdownParser::MarkdownTable::getTextForSearch() const
{
    juce::MemoryOutputStream text;

    const auto addRow = [&] (const Row& row)
    {
        for (const auto& cell : row.cells)
            text << cell.content.getText().trim() << "\t";

        text << "\n";
    };

    addRow (header);
    std::ranges::for_each (rows, addRow);
    return text.toUTF8();
}

juce::String MarkdownParser::MarkdownTable::generateHtml() const
{
    using namespace markdownHtml;
    int linkCounter = 0;

    const auto createCells = [&] (const Row& row)
    {
        juce::MemoryOutputStream html;

        for (const auto& cell : row.cells)
        {
            const auto picture = cell.imageLink.isValid() ? createImageTag (parent.resolveLink (cell.imageLink)).trimEnd() : juce::String();
            html << createHtmlTag (picture + styledTextToHtml (cell.content, linkCounter, parent.getHtmlTags()), "td");
        }

        return juce::String (html.toUTF8());
    };

    juce::MemoryOutputStream html;
    html << createHtmlTag (createCells (header), "thead");

    for (const auto& row : rows)
        html << createHtmlTag (createCells (row), "tr");

    return createHtmlTag (html.toUTF8(), "table");
}

} // namespace orva
