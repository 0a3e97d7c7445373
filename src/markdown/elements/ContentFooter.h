#pragma once

#include "markdown/elements/Element.h"

namespace orva
{

/** The end of a page: its author, where it is talked about, and the way to the next page. */
class MarkdownParser::ContentFooter : public Element
{
public:
    explicit ContentFooter (MarkdownParser&);
    ~ContentFooter() override;

    struct FooterLinks
    {
        MarkdownLink current, next, discussion;     /**< invalid where there is none */
        juce::String nextTitle;
    };

    /** For the page that the parser shows */
    static FooterLinks findLinks (const MarkdownParser&);

    void draw (juce::Graphics&, juce::Rectangle<float>) override    {}
    int getTopMargin() const override                               { return 30; }
    juce::Component* createComponent (int maxWidth) override;
    juce::String getTextForSearch() const override;
    juce::String generateHtml() const override;

private:
    class Content;

    float layOut (float width) override;

    const juce::String author, modified;
    std::unique_ptr<Content> content;
};

} // namespace orva
