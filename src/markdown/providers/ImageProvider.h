#pragma once

#include "markdown/parser/MarkdownParser.h"

namespace orva
{

/** Knows the pictures behind some links. This one, which every parser has, gives a grey box for those that no other knows. */
class MarkdownParser::ImageProvider
{
public:
    explicit ImageProvider (MarkdownParser* parser) : parent (parser) {}
    virtual ~ImageProvider() = default;

    /** The highest one is asked first. */
    virtual int getPriority() const                                                 { return 0; }

    /** No wider than the width, which is that of the page; null for a picture that it doesn't know. */
    virtual juce::Image getImage (const MarkdownLink&, float width);

    /** The same provider for another parser, which may be null. */
    virtual std::unique_ptr<ImageProvider> clone (MarkdownParser* newParent) const  { return std::make_unique<ImageProvider> (newParent); }

    /** The same for all of a kind */
    virtual juce::Identifier getId() const                                          { return "EmptyImageProvider"; }

    /** The width that the end of a link asks for: "50%" gives -0.5, "300px" and "300" give 300. */
    static double parseSize (const juce::String&);

protected:
    /** The page's width, or less if the link says so. */
    static float getWidth (const MarkdownLink&, float pageWidth);

    /** Makes a picture smaller when it is wider. */
    static juce::Image fit (const juce::Image&, float width);
    static juce::Image drawSvg (const juce::String& svg, float width);

    MarkdownParser* const parent;

private:
    juce::Image emptyBox;       // the last one, which many pictures share
};

} // namespace orva
