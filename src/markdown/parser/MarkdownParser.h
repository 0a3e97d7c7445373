#pragma once

#include "base/threads/WeakReference.h"
#include "markdown/layout/HtmlTags.h"
#include "markdown/layout/MarkdownStyleData.h"
#include "markdown/links/HyperLink.h"
#include "markdown/parser/MarkdownHeader.h"
#include "markdown/parser/MarkdownIterator.h"

namespace orva
{

class MarkdownDatabaseHolder;
class PagePicture;

/** Turns the text of a page into elements, from top to bottom, and follows its links.

    Link resolvers know where the pages behind links are, image providers where pictures are: see setLinkResolver and setImageProvider.
    A parser belongs to one thread at a time. It may parse on any; measuring and drawing its elements takes the message lock. */
class MarkdownParser
{
public:
    using HyperLink = MarkdownHyperLink;
    using Iterator = MarkdownIterator;

    // The elements of a page: src/markdown/elements
    class Element;
    class TextBlock;
    class Headline;
    class Comment;
    class BulletPointList;
    class EnumerationList;
    class MarkdownTable;
    class ImageElement;
    class ActionButton;
    class CodeBlock;
    class ContentFooter;

    // Where pages come from: src/markdown/resolvers
    class LinkResolver;
    class DefaultLinkResolver;
    class FileLinkResolver;
    class FolderTocCreator;

    // Where pictures come from: src/markdown/providers
    class ImageProvider;
    class FileBasedImageProvider;
    class URLImageProvider;
    class GlobalPathProvider;

    explicit MarkdownParser (const juce::String& markdownCode);
    virtual ~MarkdownParser();

    /** Replaces the page and parses it. */
    void setNewText (const juce::String&);

    /** Reads the text to its end. After a fault, which the result tells, the elements before it are there. */
    virtual void parse();

    const juce::Result& getParseResult() const noexcept                 { return currentParseResult; }
    const juce::String& getText() const noexcept                        { return markdownCode; }
    const juce::OwnedArray<Element>& getElements() const noexcept       { return elements; }
    const MarkdownHeader& getHeader() const noexcept                    { return header; }

    /** The tags of the page's text */
    const HtmlTags& getHtmlTags() const;

    /** Parses the page again, if there is one. */
    void setStyleData (const MarkdownStyleData&);
    const MarkdownStyleData& getStyleData() const noexcept              { return styleData; }

    //==============================================================================
    /** Shows the page behind a link. One that no resolver knows gives a page that says so. */
    virtual bool gotoLink (const MarkdownLink&);

    /** Reads the present page again, if it is still there. */
    void reload();

    /** The link whose page is shown */
    const MarkdownLink& getLastLink() const noexcept                    { return lastLink; }
    void setLastLink (const MarkdownLink& link)                         { lastLink = link; }

    /** Adds a resolver or provider, with the highest priority first. There is one for each id: a second one is deleted. */
    void setLinkResolver (std::unique_ptr<LinkResolver>);
    void setImageProvider (std::unique_ptr<ImageProvider>);
    void clearResolvers();

    /** The text of a page, from the first resolver that knows it; empty when none does. */
    juce::String findContent (const MarkdownLink&) const;


    /** The link as the first resolver has it that knows its page or picture: with its full path and type. A name without a path may also mean
        something beside the present page. Unknown ones come back as they are. */
    MarkdownLink resolveLink (const MarkdownLink&) const;

    /** From the first provider that has the picture */
    PagePicture getPicture (const MarkdownLink&) const;

    /** The same for one that stands beside a headline, and has its colour if it is an icon. */
    PagePicture getHeadlinePicture (const MarkdownLink&);

    /** As it is seen on a page of that width */
    juce::Image getImage (const MarkdownLink&, float pageWidth) const;

    //==============================================================================
    /** Null for pages that belong to no documentation. */
    void setDatabaseHolder (MarkdownDatabaseHolder* holder) noexcept    { databaseHolder = holder; }
    MarkdownDatabaseHolder* getDatabaseHolder() const noexcept          { return databaseHolder; }

    /** Ends each page with its author and the way to the next one. */
    void setCreateFooter (bool shouldCreate) noexcept                   { createFooter = shouldCreate; }

    /** An element changed its height after the layout. */
    virtual void elementWasResized() {}

    /** Replaces the page by a text that has no markup. */
    void showPlainText (const juce::String&);

protected:
    /** The page behind the present link is there, or the link leads to another place on it. */
    virtual void linkWasFollowed() {}

private:
    class TextReader;

    void addTitle();
    void parseBlock();
    void parseTextBlock();
    void parseHeadline();
    std::unique_ptr<ImageElement> parseImage();
    void parseActionButton();
    void parseBulletList();
    void parseEnumerationList();
    void parseComment();
    void parseCodeBlock();
    void parseTable();

    /** Makes a reader for the next block. Each has its own, so that no markup reaches the next one. */
    TextReader startText();

    juce::OwnedArray<Element> elements;
    juce::String markdownCode;
    MarkdownDatabaseHolder* databaseHolder = nullptr;
    bool createFooter = false;
    MarkdownHeader header;
    mutable std::optional<HtmlTags> htmlTags;       // once they were asked for
    MarkdownLink lastLink;
    MarkdownStyleData styleData;
    Iterator it;
    juce::Result currentParseResult { juce::Result::fail ("Nothing parsed yet") };
    juce::OwnedArray<ImageProvider> imageProviders;
    juce::OwnedArray<LinkResolver> linkResolvers;

    ORVA_WEAK_REFERENCEABLE
    JUCE_DECLARE_NON_COPYABLE (MarkdownParser)
};

} // namespace orva
