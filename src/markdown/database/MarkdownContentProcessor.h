#pragma once

#include "base/threads/WeakReference.h"
#include "markdown/database/MarkdownDatabaseHolder.h"
#include "markdown/parser/MarkdownParser.h"

namespace orva
{

/** Shows or processes the pages of a documentation. Its holder gives it the resolvers and providers that it hands on to its parsers. */
class MarkdownContentProcessor : public MarkdownDatabaseHolder::DatabaseListener
{
public:
    explicit MarkdownContentProcessor (MarkdownDatabaseHolder&);
    ~MarkdownContentProcessor() override;

    MarkdownDatabaseHolder& getHolder() const noexcept      { return holder; }

    void databaseWasRebuild() override                      {}

    /** The holder has replaced them. */
    virtual void resolversChanged()                         {}

    void clearResolvers();
    void addLinkResolver (std::unique_ptr<MarkdownParser::LinkResolver>);
    void addImageProvider (std::unique_ptr<MarkdownParser::ImageProvider>);

    /** Replaces those of a parser by copies of these. */
    void copyResolversTo (MarkdownParser&) const;

private:
    MarkdownDatabaseHolder& holder;
    juce::OwnedArray<MarkdownParser::LinkResolver> linkResolvers;
    juce::OwnedArray<MarkdownParser::ImageProvider> imageProviders;

    ORVA_WEAK_REFERENCEABLE
    JUCE_DECLARE_NON_COPYABLE (MarkdownContentProcessor)
};

} // namespace orva
