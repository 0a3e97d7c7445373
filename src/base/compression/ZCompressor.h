#pragma once

#include "base/compression/ZCompressorBase.h"

namespace zstd
{

/** For frames without a dictionary. */
template <typename>
struct NoDictionaryProvider
{
    static juce::MemoryBlock getDictionaryData()        { return {}; }
};

/** A compressor with the dictionary of its provider, a type with `static juce::MemoryBlock getDictionaryData()`.
    Only a compressor with the same dictionary expands its frames.
*/
template <typename DictionaryProvider>
class ZCompressor : public ZCompressorBase
{
public:
    explicit ZCompressor (Mode mode = both, int compressionLevel = defaultLevel)
        : ZCompressorBase (mode, compressionLevel, DictionaryProvider::getDictionaryData())
    {
    }
};

using PlainCompressor = ZCompressor<NoDictionaryProvider<void>>;

} // namespace zstd
