#include "markdown/database/DocumentationCache.h"
#include "base/compression/ZCompressor.h"

#include <map>

namespace orva
{

using Format = MarkdownLink::Format;

//==============================================================================
/** What the process has read. An entry lives as long as somebody uses it. */
struct KnownCaches
{
    struct Entry
    {
        juce::String version;
        std::weak_ptr<const DocumentationCache> cache;
    };

    juce::CriticalSection lock;
    std::map<juce::String, Entry> folders;
};

static juce::String getVersion (const juce::File& folder)
{
    juce::String version;

    for (auto* name : { DocumentationCache::contentFileName, DocumentationCache::imageFileName })
    {
        const auto file = folder.getChildFile (name);
        version << file.getLastModificationTime().toMilliseconds() << " " << file.getSize() << " ";
    }

    return version;
}

std::shared_ptr<const DocumentationCache> DocumentationCache::get (const juce::File& folder)
{
    static KnownCaches known;
    const juce::ScopedLock sl (known.lock);
    auto& entry = known.folders[folder.getFullPathName()];
    const auto version = getVersion (folder);
    auto cache = entry.cache.lock();

    if (cache == nullptr || entry.version != version)
    {
        cache.reset (new DocumentationCache (folder));
        entry = { version, cache };
    }

    return cache;
}

//==============================================================================
juce::Result DocumentationCache::readFile (const juce::File& file, juce::ValueTree& tree)
{
    return zstd::PlainCompressor().expand (file, tree);
}

juce::Result DocumentationCache::writeFiles (const juce::File& folder, const juce::ValueTree& content, const juce::ValueTree& images)
{
    if (const auto result = folder.createDirectory(); result.failed())
        return result;

    const juce::TemporaryFile contentFile (folder.getChildFile (contentFileName)), imageFile (folder.getChildFile (imageFileName));
    zstd::PlainCompressor compressor;

    const auto write = [&compressor] (const juce::ValueTree& tree, juce::File file)
    {
        if (const auto result = compressor.compress (tree, file); result.failed())
            return result;

        // Nothing says that the disk is full.
        juce::ValueTree written;
        return readFile (file, written);
    };

    for (const auto& [tree, file] : { std::pair { &content, &contentFile }, std::pair { &images, &imageFile } })
        if (const auto result = write (*tree, file->getFile()); result.failed())
            return result;

    if (! contentFile.overwriteTargetFileWithTemporary() || ! imageFile.overwriteTargetFileWithTemporary())
        return juce::Result::fail ("Can't write to " + folder.getFullPathName());

    return juce::Result::ok();
}

//==============================================================================
DocumentationCache::DocumentationCache (const juce::File& folder)
{
    for (const auto& [name, tree] : { std::pair { contentFileName, &contentTree }, std::pair { imageFileName, &imageTree } })
        if (const auto file = folder.getChildFile (name); file.existsAsFile() && readFile (file, *tree).failed())
            *tree = {};

    addPage (contentTree);
    addImage (imageTree);
}

void DocumentationCache::addPage (const juce::ValueTree& node)
{
    if (const auto url = node["URL"].toString(); url.isNotEmpty())
    {
        const auto type = (int) node.getProperty ("LinkType", (int) MarkdownLink::Type::Unresolved);
        auto& page = pages.try_emplace (url, Page { {}, MarkdownLink::Type (type) }).first->second;

        if (page.content.isEmpty())
            page.content = node["Content"].toString();
    }

    for (const auto& child : node)
        addPage (child);
}

void DocumentationCache::addImage (const juce::ValueTree& node)
{
    if (auto* data = node["Data"].getBinaryData())
        images.try_emplace (node["URL"].toString(), data);

    for (const auto& child : node)
        addImage (child);
}

const DocumentationCache::Page* DocumentationCache::findPage (const MarkdownLink& link) const
{
    const auto found = pages.find (link.toString (Format::PathOnly));
    return found != pages.end() ? &found->second : nullptr;
}

const juce::MemoryBlock* DocumentationCache::findImage (const MarkdownLink& link) const
{
    const auto found = images.find (link.toString (Format::UrlAndAnchor));
    return found != images.end() ? found->second : nullptr;
}

} // namespace orva
