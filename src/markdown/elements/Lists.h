#pragma once

#include "markdown/elements/Element.h"

namespace orva
{

/** Lines with a bullet before each */
class MarkdownParser::BulletPointList : public Element
{
public:
    struct Row
    {
        juce::AttributedString content;
        juce::Array<HyperLink> links;
        MarkdownLayout layout;
    };

    BulletPointList (MarkdownParser&, std::vector<Row>);

    void draw (juce::Graphics&, juce::Rectangle<float> area) override;
    int getTopMargin() const override                       { return 10; }
    void searchInContent (const juce::String&) override;
    juce::String getTextForSearch() const override;
    juce::String generateHtml() const override;

protected:
    virtual juce::String getListTag() const                 { return "ul"; }
    virtual juce::String getMarker (int row) const          { return "-"; }
    virtual void drawMarker (juce::Graphics&, int row, juce::Point<float> position) const;
    virtual float getIndent() const                         { return 1.2f * parent.getStyleData().fontSize; }
    int getNumRows() const noexcept                         { return (int) rows.size(); }

private:
    float layOut (float width) override;

    std::vector<Row> rows;
};

/** Lines numbered from 1 */
class MarkdownParser::EnumerationList : public BulletPointList
{
public:
    using BulletPointList::BulletPointList;

private:
    juce::String getListTag() const override                { return "ol"; }
    juce::String getMarker (int row) const override         { return juce::String (row + 1) + "."; }
    void drawMarker (juce::Graphics&, int row, juce::Point<float> position) const override;
    float getIndent() const override;
};

} // namespace orva
