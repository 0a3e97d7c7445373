#pragma once

#include <atomic>
#include <vector>
#include <juce_core/juce_core.h>

namespace orva
{

/** The tags of all user presets, read once for all instances of the process. Message thread; only the flag is for any. */
struct PresetTagCache
{
    struct Entry
    {
        juce::int64 pathHash;       ///< juce::String::hashCode64 of the file's full path
        juce::Array<juce::Identifier> tags;
        bool isShown = false;       ///< for the browser
    };

    /** Reads the files again if it has to, or if any has changed. */
    void rebuild (bool force);

    juce::File folder;
    std::vector<Entry> entries;
    std::atomic<bool> isOutdated { true };
};

} // namespace orva
