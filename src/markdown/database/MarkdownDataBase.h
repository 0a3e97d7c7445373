#pragma once

#include "markdown/links/LinkPaths.h"
#include "markdown/links/MarkdownLink.h"

#include <juce_data_structures/juce_data_structures.h>
#include <juce_graphics/juce_graphics.h>

namespace orva
{

/** The table of contents of a documentation: a tree of folders, pages and the sections of pages. It never changes: a rebuild makes a new one,
    and whoever reads the old one keeps it meanwhile. See MarkdownDatabaseHolder. */
class MarkdownDataBase
{
public:
    struct Item
    {
        juce::String tocString;             /**< its title; without one it is only a target of links */
        juce::String sortedBy;              /**< the title that its page gives itself; others only show one */
        MarkdownLink url;
        juce::StringArray keywords;         /**< of its page */
        juce::String description;
        bool alwaysOpen = false;
        juce::Colour colour;                /**< transparent: that of the item above */
        juce::String icon;
        int index = -1;                     /**< its place among its siblings; those without one follow by title */
        int deltaWeight = 0;
        int absoluteWeight = -1;            /**< in place of the weight that comes from the item above */
        int autoWeight = 100;
        std::vector<Item> children;

        /** Search results of a higher weight come first. */
        int getWeight() const noexcept      { return (absoluteWeight != -1 ? absoluteWeight : autoWeight) + deltaWeight; }
        void setAutoWeight (int);

        /** It weighs 10 less than this one. */
        void addChild (Item);
        void sortChildren();
        void applyDefaultColour (juce::Colour);

        juce::ValueTree toValueTree() const;
        static Item fromValueTree (const juce::ValueTree&);

        /** Of the item that such a tree describes. */
        static MarkdownLink getUrlOf (const juce::ValueTree&);

        /** For the scripts of the web site */
        juce::var toTocObject() const;
    };

    /** Makes a part of the tree. */
    class ItemGeneratorBase
    {
    public:
        virtual ~ItemGeneratorBase() = default;
        virtual Item createRootItem (const juce::File& rootDirectory) = 0;
    };

    class DirectoryItemGenerator;

    /** Nothing is in it. */
    MarkdownDataBase();
    MarkdownDataBase (Item root, const juce::File& rootDirectoryToUse);

    const Item& getRootItem() const noexcept                        { return rootItem; }
    const juce::File& getRootDirectory() const noexcept             { return rootDirectory; }

    /** All items, each before its children */
    const std::vector<const Item*>& getFlatList() const noexcept    { return flatList; }

    /** Null when there is none. */
    const Item* findItem (const MarkdownLink&) const;

    /** True also for a link without an anchor, and for one that leads to no page. */
    bool hasHeadline (const MarkdownLink&) const;

    /** The link of the item that a text means, or the text as a link. */
    MarkdownLink getLink (const juce::String& linkText) const;

    /** The items with a text in their title, keywords or description, the weightiest first. A text that begins with "/" is a link and finds its
        item alone. */
    std::vector<const Item*> search (const juce::String&, size_t maxNumResults) const;

    /** The words for the search on the web site */
    juce::var getHtmlSearchDatabaseDump() const;

private:
    void addToFlatList (const Item&);

    const Item rootItem;
    const juce::File rootDirectory;
    std::vector<const Item*> flatList;
    linkPaths::PathMap<const Item*> itemsByLink;

    struct SearchEntry
    {
        const Item* item;
        std::string words;
    };

    std::vector<SearchEntry> searchEntries;     // by weight

    JUCE_DECLARE_NON_COPYABLE (MarkdownDataBase)
};

} // namespace orva
