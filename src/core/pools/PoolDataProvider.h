#pragma once

#include "base/pools/PoolBlob.h"
#include "base/pools/PoolItemCodec.h"
#include "core/pools/PoolBase.h"

namespace orva
{

/** Serves the items of a pool's compressed resource blob and writes such blobs. */
class PoolBase::DataProvider
{
public:
    using Compressor = PoolItemCodec;

    explicit DataProvider (PoolBase& owner) : pool (owner) {}

    /** Takes the items of this blob instead of the present ones and drops all loaded entries. Expands only the metadata.
        A blob that can't be read changes nothing.
    */
    juce::Result restorePool (std::unique_ptr<juce::InputStream> blob);

    /** The encoded bytes of an item, or null. */
    std::unique_ptr<juce::InputStream> createInputStream (const juce::String& referenceText) const  { return blob.createItemStream (referenceText); }

    /** The metadata of an item, or void. */
    juce::var getAdditionalData (const juce::String& referenceText) const                           { return blob.getAdditionalData (referenceText); }

    bool isEmbedded (const Reference& reference) const                                              { return blob.contains (reference.getHashCode()); }

    juce::Array<Reference> getListOfAllEmbeddedReferences() const;

    /** The size of the blob in bytes. */
    juce::int64 getTotalSize() const                                                                { return blob.getTotalSize(); }

    /** Writes the pool's loaded entries as a blob. Ends with "Aborted" when the calling thread is asked to exit; then nothing
        was written. The progress goes from 0 to 1.
    */
    juce::Result writePool (juce::OutputStream& output, double* progress = nullptr) const;

private:
    PoolBase& pool;
    PoolBlobReader blob;

    JUCE_DECLARE_NON_COPYABLE (DataProvider)
};

} // namespace orva
