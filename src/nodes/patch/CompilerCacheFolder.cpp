/*
 * Stores compiled items as files with a common prefix and keeps their number down. The key gives
 * the file name, a read renews the file's time, and purge() deletes the files with the oldest
 * times. Storing, reading and purging hold the same lock.
 */
#include "nodes/patch/CompilerCacheFolder.h"
#include "base/checked/CheckedInput.h"
#include "base/system/FileReplacement.h"
#include <juce_cryptography/juce_cryptography.h>

namespace soul::patch
{

static constexpr auto prefix = "soul_patch_cache_";

CompilerCacheFolder::CompilerCacheFolder (const juce::File& f, int maxNumFiles) : folder (f), maxFiles (maxNumFiles)
{
    // An earlier session may have left more files than maxNumFiles.
    purge();
}

/** The key is the library's: it must not lead out of the folder. One that is no file name gives its hash, so that no two share a file. */
juce::File CompilerCacheFolder::getFile (const char* key) const
{
    const std::string_view text (key);
    const auto name = juce::File::createLegalFileName (juce::String::fromUTF8 (key));
    // The key "a/b" becomes "ab" as a file name, which differs from the key, so the hash is taken.
    return folder.getChildFile (prefix + (name.toStdString() == text ? name : juce::SHA256 (text.data(), text.size()).toHexString()));
}

void CompilerCacheFolder::storeItemInCache (const char* key, const void* data, uint64_t numBytes)
{
    const juce::ScopedLock sl (lock);
    const auto file = getFile (key);

    // Half an item would be half of a program
    if (numBytes == 0 || ! orva::replaceFileWithData (file, data, static_cast<size_t> (numBytes)))
        file.deleteFile();

    // Takes the lock a second time, which a juce::CriticalSection allows on one thread.
    purge();
}

uint64_t CompilerCacheFolder::readItemFromCache (const char* key, void* destination, uint64_t destinationSize)
{
    const juce::ScopedLock sl (lock);
    const auto file = getFile (key);
    const auto size = static_cast<uint64_t> (file.getSize());

    // A caller can ask for the size with a null destination first, then come back with enough
    // room.
    if (size == 0 || destination == nullptr || destinationSize < size)
        return size;

    const auto stream = orva::checked::openFile (file);

    if (stream == nullptr || stream->read (destination, static_cast<size_t> (size)) != static_cast<ssize_t> (size))
        return 0;

    file.setLastModificationTime (juce::Time::getCurrentTime());
    return size;
}

void CompilerCacheFolder::purge() const
{
    const juce::ScopedLock sl (lock);
    std::vector<std::pair<juce::Time, juce::File>> files;

    for (const auto& file : folder.findChildFiles (juce::File::findFiles, false, juce::String (prefix) + "*"))
        files.emplace_back (file.getLastModificationTime(), file);

    std::sort (files.begin(), files.end(), [] (auto& a, auto& b) { return a.first < b.first; });

    // With 35 files and maxFiles at 32, the indices 0 to 2 go. The sum on the left can't wrap
    // below zero when there are fewer files, as a difference would.
    for (size_t i = 0; i + static_cast<size_t> (maxFiles) < files.size(); ++i)
        files[i].second.deleteFile();
}

} // namespace soul::patch
