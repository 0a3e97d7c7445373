#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

struct MarkdownHeader;

/** Where a link or picture of a page leads: a page, a folder, a headline, a web address, an icon or a picture.

    The text is parsed once, against the folder that holds the pages. Local paths become ids, so "Guide/02 Set up.md#First Steps"
    is "/guide/set-up#first-steps" and finds that file again (see `linkPaths`). A path that would leave the folder finds nothing. */
class MarkdownLink
{
public:
    /** The numbers are stored in the documentation's cache. */
    enum class Type
    {
        Invalid = 0,
        Unresolved = 2,     /**< a local path without a file: another resolver may know it */
        MarkdownFile,
        Folder,
        AnchorOnly,
        WebLink,
        Icon,
        Image,
        SvgImage
    };

    enum class Format
    {
        Complete,           /**< path, anchor, and ":" with the extra data */
        UrlAndAnchor,
        LastPathSegment,
        PathOnly,
        WebSubPath,
        AnchorWithHash,
        AnchorName,
        HtmlHref,           /**< as pages of the exported site name it: without the leading slash, and so that a browser finds the file */
        MarkdownLinkText,
        MarkdownImageText,
        IconName,
        FileContent,
        ContentBody,
        ContentHeader
    };

    /** An HtmlFile is a page or a picture of the exported site. */
    enum class FileKind { HtmlFile, MarkdownPage, Directory, ImageFile };

    MarkdownLink() = default;
    MarkdownLink (const juce::File& root, const juce::String& text);

    /** The link to a file or folder below the root that is known to exist. */
    static MarkdownLink fromFile (const juce::File& root, const juce::File& fileOrFolder);

    /** For a name without a path on that page: the link to what lies beside the page. Invalid for all others. */
    MarkdownLink getBeside (const MarkdownLink& page) const;

    Type getType() const noexcept                       { return type; }
    bool isValid() const noexcept                       { return type != Type::Invalid; }

    /** A page or folder, whether it is known or not */
    bool isPage() const noexcept                        { return type == Type::Unresolved || type == Type::MarkdownFile || type == Type::Folder; }

    /** A picture in a file, not on the web */
    bool isPicture() const noexcept                     { return type == Type::Image || type == Type::SvgImage; }
    const juce::File& getRoot() const noexcept          { return root; }

    /** Such as the width of a picture: what follows the colon. */
    const juce::String& getExtraData() const noexcept   { return extraData; }

    /** The other root is used when it is a folder. */
    juce::String toString (Format, const juce::File& otherRoot = {}) const;

    /** No file when the path leaves the root. */
    juce::File toFile (FileKind, const juce::File& otherRoot = {}) const;

    bool fileExists (const juce::File& otherRoot = {}) const;
    MarkdownHeader getHeaderFromFile (const juce::File& otherRoot = {}) const;

    /** The last part of the path, readable. */
    juce::String getFallbackTitle() const;
    static juce::String prettifyTitle (const juce::String&);

    /** With or without the "#". */
    MarkdownLink withAnchor (const juce::String&) const;
    MarkdownLink withExtraData (const juce::String&) const;
    MarkdownLink withType (Type) const;

    /** To another page or picture, with this one's anchor and extra data. */
    MarkdownLink withTarget (const MarkdownLink&) const;
    MarkdownLink withRoot (const juce::File& newRoot, bool reparse) const;

    /** In or below that folder. */
    bool isChildOf (const MarkdownLink& folder) const;

    /** Compares what they say, not the roots. */
    bool operator== (const MarkdownLink& other) const   { return toString (Format::Complete) == other.toString (Format::Complete); }

    juce::String customText;    /**< travels with the link */

private:
    void parseLocalLink (const juce::String& text);
    juce::String getHtmlPath() const;
    juce::String getLinkText (const juce::File& otherRoot) const;

    juce::File root;
    Type type = Type::Invalid;
    juce::String url, anchor, extraData;
    bool isName = false;    // was written without a path
    juce::File file;
};

} // namespace orva
