#pragma once

#include "markdown/elements/Element.h"

namespace orva
{

/** A remark in a box */
class MarkdownParser::Comment : public Element
{
public:
    Comment (MarkdownParser& parser, const juce::AttributedString& text, const juce::Array<HyperLink>& links)
        : Element (parser, links), content (text) {}

    void draw (juce::Graphics&, juce::Rectangle<float> area) override;
    int getTopMargin() const override                       { return (int) getInset(); }
    void searchInContent (const juce::String&) override;
    juce::String getTextForSearch() const override          { return content.getText(); }
    juce::String generateHtml() const override;

private:
    float layOut (float width) override;
    float getInset() const                                  { return 12.0f * parent.getStyleData().getUnit(); }

    const juce::AttributedString content;
    MarkdownLayout layout;
    juce::Point<float> textOrigin;      // in the box
};

} // namespace orva
