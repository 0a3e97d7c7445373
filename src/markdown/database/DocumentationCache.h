#pragma once

#include "markdown/database/MarkdownDataBase.h"

namespace orva
{

/** The pages and pictures of a documentation, from the two files that it is delivered in. All that show it share one of these. */
class DocumentationCache
{
public:
    static constexpr auto contentFileName = "content.dat", imageFileName = "images.dat";

    struct Page
    {
        juce::String content;
        MarkdownLink::Type type;
    };

    /** Reads the files of this folder, unless they are known and unchanged. Never null: missing and damaged files have nothing in them. */
    static std::shared_ptr<const DocumentationCache> get (const juce::File& folder);

    /** Reads one of the files. */
    static juce::Result readFile (const juce::File&, juce::ValueTree&);

    /** Replaces both files, or none when the disk is full. */
    static juce::Result writeFiles (const juce::File& folder, const juce::ValueTree& content, const juce::ValueTree& images);

    /** Invalid without the file. */
    const juce::ValueTree& getContentTree() const noexcept      { return contentTree; }
    const juce::ValueTree& getImageTree() const noexcept        { return imageTree; }

    /** By the link's path; null when there is no such page. */
    const Page* findPage (const MarkdownLink&) const;

    /** The file of a picture by the link's path and anchor; null when there is none. */
    const juce::MemoryBlock* findImage (const MarkdownLink&) const;

private:
    explicit DocumentationCache (const juce::File& folder);
    void addPage (const juce::ValueTree&);
    void addImage (const juce::ValueTree&);

    juce::ValueTree contentTree, imageTree;
    std::unordered_map<juce::String, Page> pages;
    std::unordered_map<juce::String, const juce::MemoryBlock*> images;      // in the tree

    JUCE_DECLARE_NON_COPYABLE (DocumentationCache)
};

} // namespace orva
