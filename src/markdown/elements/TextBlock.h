#pragma once

#include "markdown/elements/Element.h"

namespace orva
{

/** A paragraph */
class MarkdownParser::TextBlock : public Element
{
public:
    TextBlock (MarkdownParser& parser, const juce::AttributedString& text, const juce::Array<HyperLink>& links)
        : Element (parser, links), content (text) {}

    void draw (juce::Graphics&, juce::Rectangle<float> area) override;
    int getTopMargin() const override                       { return 10; }
    void searchInContent (const juce::String&) override;
    juce::String getTextForSearch() const override          { return content.getText(); }
    juce::String generateHtml() const override;

private:
    float layOut (float width) override;

    const juce::AttributedString content;
    MarkdownLayout layout;
};

} // namespace orva
