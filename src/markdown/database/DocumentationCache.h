#pragma once

#include "markdown/database/MarkdownDataBase.h"
#include "markdown/links/LinkPaths.h"

namespace orva
{

/** The pages and pictures of a documentation, from the two files that it is delivered in, or from what an instrument brings along. All that show it
    share one of these. */
class DocumentationCache
{
public:
    static constexpr auto contentFileName = "content.dat", imageFileName = "images.dat";

    struct Page
    {
        MarkdownLink link;
        juce::String content;
    };

    struct Picture
    {
        juce::String url;
        const juce::MemoryBlock* data;      /**< its file */
    };

    /** Reads the files of this folder, unless they are known and unchanged. Never null: missing and damaged files have nothing in them. */
    static std::shared_ptr<const DocumentationCache> get (const juce::File& folder);

    /** @param documents    has both trees as its children */
    static std::shared_ptr<const DocumentationCache> fromTree (const juce::ValueTree& documents);

    /** The version of the files as they are now: see `getVersion`. */
    static juce::String getVersionOfFiles (const juce::File& folder);

    /** Reads one of the files. */
    static juce::Result readFile (const juce::File&, juce::ValueTree&);

    /** Replaces both files, or none when the disk is full. */
    static juce::Result writeFiles (const juce::File& folder, const juce::ValueTree& content, const juce::ValueTree& images);

    /** Invalid without the file. */
    const juce::ValueTree& getContentTree() const noexcept      { return contentTree; }
    const juce::ValueTree& getImageTree() const noexcept        { return imageTree; }

    /** By the link's path; null when there is no such page. */
    const Page* findPage (const MarkdownLink&) const;

    /** By the link's path and anchor; null when there is none. */
    const Picture* findPicture (const MarkdownLink&) const;

    /** Another one for each state of the files */
    const juce::String& getVersion() const noexcept             { return version; }

private:
    DocumentationCache (const juce::ValueTree& content, const juce::ValueTree& images, const juce::String& version);
    void addPages (const juce::ValueTree&, bool withContent);
    void addPictures (const juce::ValueTree&);

    const juce::String version;
    const juce::ValueTree contentTree, imageTree;
    linkPaths::PathMap<Page> pages;
    linkPaths::PathMap<Picture> pictures;       // their data is in the tree

    JUCE_DECLARE_NON_COPYABLE (DocumentationCache)
};

} // namespace orva
