#include "markdown/database/DocumentationCache.h"
#include "base/compression/ZCompressor.h"

#include <map>

namespace orva
{

using Format = MarkdownLink::Format;

//==============================================================================
/** The caches that the process has read. An entry lives as long as somebody uses it. */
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

juce::String DocumentationCache::getVersionOfFiles (const juce::File& folder)
{
    auto version = folder.getFullPathName() + " ";

    for (auto* name : { contentFileName, imageFileName })
    {
        const auto file = folder.getChildFile (name);
        version << file.getLastModificationTime().toMilliseconds() << " " << file.getSize() << " ";
    }

    return version;
}

/** Invalid when the file is missing or damaged */
static juce::ValueTree readTree (const juce::File& file)
{
    juce::ValueTree tree;
    return file.existsAsFile() && DocumentationCache::readFile (file, tree).wasOk() ? tree : juce::ValueTree();
}

std::shared_ptr<const DocumentationCache> DocumentationCache::get (const juce::File& folder)
{
    static KnownCaches known;
    const juce::ScopedLock sl (known.lock);
    auto& entry = known.folders[folder.getFullPathName()];
    const auto version = getVersionOfFiles (folder);
    auto cache = entry.cache.lock();

    if (cache == nullptr || entry.version != version)
    {
        cache.reset (new DocumentationCache (readTree (folder.getChildFile (contentFileName)), readTree (folder.getChildFile (imageFileName)), version));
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
    static constexpr auto textLevel = zstd::ZCompressorBase::defaultLevel, pictureLevel = 3;     // photos don't get smaller, but would take minutes

    const auto write = [] (const juce::ValueTree& tree, juce::File file, int level)
    {
        if (const auto result = zstd::PlainCompressor (zstd::ZCompressorBase::both, level).compress (tree, file); result.failed())
            return result;

        // Nothing says that the disk is full.
        juce::ValueTree written;
        return readFile (file, written);
    };

    for (const auto& [tree, file, level] : { std::tuple { &content, &contentFile, textLevel }, std::tuple { &images, &imageFile, pictureLevel } })
        if (const auto result = write (*tree, file->getFile(), level); result.failed())
            return result;

    if (! contentFile.overwriteTargetFileWithTemporary() || ! imageFile.overwriteTargetFileWithTemporary())
        return juce::Result::fail ("Can't write to " + folder.getFullPathName());

    return juce::Result::ok();
}

//==============================================================================
std::shared_ptr<const DocumentationCache> DocumentationCache::fromTree (const juce::ValueTree& documents)
{
    static std::atomic<int> numTrees { 0 };
    const auto version = "tree " + juce::String (++numTrees) + " ";
    return std::shared_ptr<const DocumentationCache> (new DocumentationCache (documents.getChildWithName ("Item"), documents.getChildWithName ("Images"), version));
}

DocumentationCache::DocumentationCache (const juce::ValueTree& content, const juce::ValueTree& images, const juce::String& uniqueVersion)
    : version (uniqueVersion)
    , contentTree (content)
    , imageTree (images)
{
    // A page may stand in the contents more than once.
    for (const auto withContent : { true, false })
        addPages (contentTree, withContent);

    addPictures (imageTree);
}

void DocumentationCache::addPages (const juce::ValueTree& node, bool withContent)
{
    const auto link = MarkdownDataBase::Item::getUrlOf (node);
    const auto path = link.toString (Format::PathOnly), content = node["Content"].toString();
    const auto isPage = path.isNotEmpty() && link.toString (Format::AnchorWithHash).isEmpty();

    if (isPage && content.isNotEmpty() == withContent)
        pages.add (path, { link, content });

    for (const auto& child : node)
        addPages (child, withContent);
}

void DocumentationCache::addPictures (const juce::ValueTree& node)
{
    if (auto* data = node["Data"].getBinaryData())
    {
        const auto url = MarkdownLink ({}, node["URL"].toString()).toString (Format::UrlAndAnchor);
        pictures.add (url, { url, data });
    }

    for (const auto& child : node)
        addPictures (child);
}

const DocumentationCache::Page* DocumentationCache::findPage (const MarkdownLink& link) const
{
    return pages.find (link.toString (Format::PathOnly));
}

const DocumentationCache::Picture* DocumentationCache::findPicture (const MarkdownLink& link) const
{
    return pictures.find (link.toString (Format::UrlAndAnchor));
}

} // namespace orva
