#pragma once

#include "markdown/layout/MarkdownLayout.h"
#include "markdown/parser/MarkdownParser.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** A part of a page. It is as wide as the page and stands below the one before it, with its margin between them. */
class MarkdownParser::Element
{
public:
    explicit Element (MarkdownParser& parser, const juce::Array<HyperLink>& links = {}) : hyperLinks (links), parent (parser) {}
    virtual ~Element() = default;

    /** Draws it as the last `getHeightForWidth` laid it out. */
    virtual void draw (juce::Graphics&, juce::Rectangle<float> area) = 0;

    /** Lays it out, unless that is the width it has. */
    float getHeightForWidth (float width);

    /** The next layout is done anew. */
    void invalidateLayout() noexcept                            { lastWidth = -1.0f; }

    /** The space above it */
    virtual int getTopMargin() const = 0;

    /** The component of an element that has to be more than drawn, such as a button. The same one each time; null for most. */
    virtual juce::Component* createComponent (int maxWidth)     { return nullptr; }

    /** Finds the places of a text, from below the margin on, which `draw` then marks. */
    virtual void searchInContent (const juce::String&)          {}

    virtual void addImageLinks (juce::Array<MarkdownLink>&)     {}
    virtual juce::String getTextForSearch() const = 0;

    /** With "{LINK0}", "{LINK1}"... in place of the links: see `prepareLinksForHtmlExport`. */
    virtual juce::String generateHtml() const                   { return {}; }

    /** Points the links to their pages of the parser's documentation. Returns those that lead nowhere, or to a headline that isn't there. */
    juce::StringArray prepareLinksForHtmlExport();

    juce::Array<HyperLink> hyperLinks;
    juce::RectangleList<float> searchResults;
    bool selected = false;

protected:
    virtual float layOut (float width) = 0;

    /** Marks the selection, and what was searched for in the element that begins there. */
    void drawHighlight (juce::Graphics&, juce::Rectangle<float> selectedArea, juce::Point<float> elementPosition) const;

    MarkdownParser& parent;
    float lastWidth = -1.0f, lastHeight = 0.0f;

    JUCE_DECLARE_NON_COPYABLE (Element)
};

} // namespace orva
