#pragma once

#include <juce_core/juce_core.h>
#include "nodes/patch/RefCounted.h"

namespace soul::patch
{

/** Keeps what a patch library has compiled, one file for each item. Beyond a number of files those go that nobody has used for longest. */
class CompilerCacheFolder final : public RefCountHelper<CompilerCache>
{
public:
    CompilerCacheFolder (const juce::File& cacheFolder, int maxNumFiles);

    void storeItemInCache (const char* key, const void* data, uint64_t numBytes) override;

    /** The size of the item, or 0. Reads it when there is room for all of it. */
    uint64_t readItemFromCache (const char* key, void* destination, uint64_t destinationSize) override;

private:
    juce::File getFile (const char* key) const;
    void purge() const;

    const juce::File folder;
    const int maxFiles;
    const juce::CriticalSection lock;
};

} // namespace soul::patch
