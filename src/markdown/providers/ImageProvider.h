#pragma once

#include "markdown/parser/MarkdownParser.h"
#include "markdown/providers/PagePicture.h"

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

    /** None for a link that it doesn't know. */
    virtual PagePicture getPicture (const MarkdownLink&)                            { return PagePicture::createMissing(); }

    /** The picture as it is seen on a page of that width */
    juce::Image getImage (const MarkdownLink&, float pageWidth);

    /** The same provider for another parser, which may be null. */
    virtual std::unique_ptr<ImageProvider> clone (MarkdownParser* newParent) const  { return std::make_unique<ImageProvider> (newParent); }

    /** The same for all of a kind */
    virtual juce::Identifier getId() const                                          { return "EmptyImageProvider"; }

protected:
    /** A picture's file, or a drawing when its link says so. The process keeps pictures for a while, by the name. */
    static PagePicture read (const MarkdownLink&, const juce::String& uniqueName, const std::function<std::unique_ptr<juce::InputStream>()>& open);

    MarkdownParser* const parent;
};

} // namespace orva
