#pragma once

#include "markdown/parser/MarkdownParser.h"

namespace orva
{

/** Knows the pages behind some links. */
class MarkdownParser::LinkResolver
{
public:
    virtual ~LinkResolver() = default;

    /** The text of the page, or nothing when another resolver may know it. */
    virtual juce::String getContent (const MarkdownLink&) = 0;

    /** The same resolver for another parser. */
    virtual std::unique_ptr<LinkResolver> clone (MarkdownParser* newParent) const = 0;

    /** The same for all of a kind */
    virtual juce::Identifier getId() const = 0;

    /** The link to a page or picture with its full path and type; invalid when this resolver doesn't know it. */
    virtual MarkdownLink resolveURL (const MarkdownLink&)           { return {}; }

    /** The highest one is asked first. */
    virtual int getPriority() const                                 { return 0; }

    /** True when the click is dealt with and no page is to be shown. */
    virtual bool linkWasClicked (const MarkdownLink&)               { return false; }
};

/** Opens web addresses in the browser. Every parser has one. */
class MarkdownParser::DefaultLinkResolver : public LinkResolver
{
public:
    juce::String getContent (const MarkdownLink&) override                      { return {}; }
    std::unique_ptr<LinkResolver> clone (MarkdownParser*) const override        { return std::make_unique<DefaultLinkResolver>(); }
    juce::Identifier getId() const override                                     { return "DefaultLinkResolver"; }
    bool linkWasClicked (const MarkdownLink&) override;
};

/** Reads pages from the files in a folder. */
class MarkdownParser::FileLinkResolver : public LinkResolver
{
public:
    explicit FileLinkResolver (const juce::File& rootFolder) : root (rootFolder) {}

    juce::String getContent (const MarkdownLink&) override;
    MarkdownLink resolveURL (const MarkdownLink&) override;
    std::unique_ptr<LinkResolver> clone (MarkdownParser*) const override        { return std::make_unique<FileLinkResolver> (root); }
    juce::Identifier getId() const override                                     { return "FileLinkResolver"; }
    int getPriority() const override                                            { return 1; }

private:
    const juce::File root;
};

/** Writes a table of contents for folders that have no Readme. */
class MarkdownParser::FolderTocCreator : public LinkResolver
{
public:
    explicit FolderTocCreator (const juce::File& rootFolder) : root (rootFolder) {}

    juce::String getContent (const MarkdownLink&) override;
    std::unique_ptr<LinkResolver> clone (MarkdownParser*) const override        { return std::make_unique<FolderTocCreator> (root); }
    juce::Identifier getId() const override                                     { return "FolderTocCreator"; }
    int getPriority() const override                                            { return 1; }

private:
    const juce::File root;
};

} // namespace orva
