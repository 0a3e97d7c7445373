#pragma once

#include "markdown/elements/Element.h"

namespace orva
{

/** A table with a darker row at its top */
class MarkdownParser::MarkdownTable : public Element
{
public:
    /** Text, or a picture */
    struct Cell
    {
        juce::AttributedString content;
        juce::Array<HyperLink> cellLinks;
        MarkdownLink imageLink;

        MarkdownLayout layout;
        juce::Image image;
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
    juce::String getTextForSearch() const override          { return "Table"; }
    juce::String generateHtml() const override;

private:
    float layOut (float width) override;
    void layOutRow (Row&, float width, float y);
    void layOutCell (Cell&, float y);
    int getColumnWidth (size_t column) const;
    void drawCells (juce::Graphics&, const Row&, juce::Point<float> origin) const;

    Row header;
    const std::vector<int> columnWidths;
    std::vector<Row> rows;
};

} // namespace orva
