#pragma once

#include <juce_data_structures/juce_data_structures.h>

#include <map>
#include <memory>
#include <set>

namespace orva
{

/** A pool blob holds many encoded items in one stream: the length of the metadata (64 bit, little-endian), the metadata (a
    zstd frame with a tree of the items' names, places and descriptions), then the items' bytes without gaps.

    This is its reader. Only the metadata is expanded when it is opened. Safe on any thread.
*/
class PoolBlobReader
{
public:
    /** Serves this blob from now on. When it can't be read, everything stays as it was. */
    juce::Result open (std::unique_ptr<juce::InputStream> blob);

    bool contains (juce::int64 hashCode) const;

    /** The items' ids in the order of the blob. */
    juce::StringArray getItemIds() const;

    /** A stream with a copy of an item's bytes, or null. */
    std::unique_ptr<juce::InputStream> createItemStream (const juce::String& id) const;

    /** An object that describes the item, without its id; void for an unknown id. */
    juce::var getAdditionalData (const juce::String& id) const;

    /** The size of the whole blob in bytes, 0 when none is open. */
    juce::int64 getTotalSize() const;

private:
    struct Blob
    {
        juce::Result read();
        juce::ValueTree findItem (const juce::String& id) const;

        std::unique_ptr<juce::InputStream> input;
        juce::ValueTree metadata;
        std::map<juce::String, juce::ValueTree> items;      ///< of the metadata, by their ids
        std::set<juce::int64> hashCodes;
        juce::int64 dataStart = 0;
    };

    juce::CriticalSection lock;     // for the stream's position as well
    Blob current;
};

/** Collects encoded items and writes the blob. */
class PoolBlobWriter
{
public:
    /** The object's properties are stored with the item; its id is what references name it by. */
    void addItem (const juce::String& id, const juce::var& additionalData, const juce::MemoryBlock& encodedItem);

    /** Writes nothing when it fails. */
    juce::Result writeTo (juce::OutputStream& output) const;

private:
    juce::ValueTree metadata { "PoolData" };
    juce::MemoryOutputStream items;
};

} // namespace orva
