#pragma once

#include "markdown/elements/Element.h"
#include "markdown/providers/PagePicture.h"

namespace orva
{

/** A table with a darker row at its top */
class MarkdownParser::MarkdownTable : public Element
{
public:
    /** A picture, text below it, or one of them */
    struct Cell
    {
        juce::AttributedString content;
        juce::Array<HyperLink> cellLinks;
        MarkdownLink imageLink;

        MarkdownLayout layout;
        PagePicture picture;
        juce::Rectangle<float> area;    // in its row
    };

    struct Row
    {
        std::vector<Cell> cells;
        float height = 0.0f;
    };

    /** A column is `absoluteWidth` more than its width in pixels, or has its share of what such columns leave. */
    static constexpr auto absoluteWidth = 100000;

    MarkdownTable (MarkdownParser&, Row header, std::vector<int> columnWidths, std::vector<Row> rows);

    void draw (juce::Graphics&, juce::Rectangle<float> area) override;
    int getTopMargin() const override                       { return 10; }
    void addImageLinks (juce::Array<MarkdownLink>&) override;
    void searchInContent (const juce::String&) override;
    juce::String getTextForSearch() const override;
    juce::String generateHtml() const override;

private:
    float layOut (float width) override;
    void layOutRow (Row&, const std::vector<float>& widths, float y);
    void layOutCell (Cell&, float y);
    std::vector<float> getColumnWidths (float pageWidth) const;
    void drawCells (juce::Graphics&, const Row&, juce::Point<float> origin) const;

    Row header;
    std::vector<int> columnWidths;
    std::vector<Row> rows;
};

} // namespace orva
