#pragma once

#include "base/compression/ZDictionary.h"

#include <juce_data_structures/juce_data_structures.h>

struct ZSTD_CCtx_s;
struct ZSTD_DCtx_s;

namespace zstd
{

/** Throws the name of the error as a juce::String when a value returned by zstd is an error code. */
void checkResult (size_t zstdResult);

/** Turns value trees, texts, memory blocks and files into single zstd frames and back.

    Everything is done in memory and in one call. An object is for one thread at a time and may be used any number of
    times. Use a ZCompressor, which brings the dictionary.
*/
class ZCompressorBase
{
public:
    enum Mode { compressOnly = 0, decompressOnly = 1, both = 2 };

    static constexpr int defaultLevel = 19;

    virtual ~ZCompressorBase();

    /** Writes the input as one frame into the output. Input and output are any of juce::ValueTree, juce::String,
        juce::MemoryBlock and juce::File.
    */
    template <typename Input, typename Output>
    juce::Result compress (const Input& input, Output& output)
    {
        return run (input, output, [this] (const juce::MemoryBlock& bytes) { return compressBuffer (bytes); });
    }

    static constexpr size_t mostExpandedBytes = 1 << 29;

    /** The reverse, for up to that many bytes: a small frame can hold gigabytes. A value tree or text may have been replaced by an empty one when
        this fails. */
    template <typename Input, typename Output>
    juce::Result expand (const Input& input, Output& output, size_t mostBytes = mostExpandedBytes)
    {
        return run (input, output, [=, this] (const juce::MemoryBlock& bytes) { return expandBuffer (bytes, mostBytes); });
    }

    /** The same conversion without any compression. */
    template <typename Input, typename Output>
    static juce::Result convert (const Input& input, Output& output)
    {
        if constexpr (std::is_same_v<Input, Output>)
        {
            output = input;
            return juce::Result::ok();
        }
        else
        {
            return run (input, output, [] (const juce::MemoryBlock& bytes) { return bytes; });
        }
    }

    /** These throw a juce::String when they fail. The compressed form of n bytes has to fit into max (n, 256) bytes. */
    juce::MemoryBlock compressBuffer (const juce::MemoryBlock& bytes);
    juce::MemoryBlock expandBuffer (const juce::MemoryBlock& frame, size_t mostBytes = mostExpandedBytes);

    /** Expands the frame at the start of the source and grows the destination as needed. Throws a juce::String. */
    static void decompressFrame (const juce::MemoryBlock& source, size_t numSourceBytes, juce::MemoryBlock& destination,
                                 ZSTD_DCtx_s* context, const ZSTD_DDict_s* dictionary);

    static juce::Result writeToMemory (const juce::MemoryBlock& input, juce::MemoryBlock& bytes);
    static juce::Result writeToMemory (const juce::ValueTree& input, juce::MemoryBlock& bytes);
    static juce::Result writeToMemory (const juce::String& input, juce::MemoryBlock& bytes);
    static juce::Result writeToMemory (const juce::File& input, juce::MemoryBlock& bytes);

    /** A memory block that is larger than the bytes keeps its size. */
    static juce::Result createFromMemory (const juce::MemoryBlock& bytes, juce::MemoryBlock& output);
    static juce::Result createFromMemory (const juce::MemoryBlock& bytes, juce::ValueTree& output);
    static juce::Result createFromMemory (const juce::MemoryBlock& bytes, juce::String& output);

    /** Without any bytes the file is deleted. */
    static juce::Result createFromMemory (const juce::MemoryBlock& bytes, juce::File& output);

protected:
    /** An empty dictionary means none. */
    ZCompressorBase (Mode mode, int compressionLevel, const juce::MemoryBlock& dictionaryBytes);

private:
    template <typename Input, typename Output, typename Process>
    static juce::Result run (const Input& input, Output& output, Process&& process)
    {
        juce::MemoryBlock bytes;

        if (auto written = writeToMemory (input, bytes); written.failed())
            return written;

        if (auto processed = processBytes (bytes, process); processed.failed())
            return processed;

        return createFromMemory (bytes, output);
    }

    static juce::Result processBytes (juce::MemoryBlock& bytes, const std::function<juce::MemoryBlock (const juce::MemoryBlock&)>& process);

    const int level;
    juce::MemoryBlock workBuffer;
    ZSTD_CCtx_s* compressionContext = nullptr;
    ZSTD_DCtx_s* decompressionContext = nullptr;
    ZDictionary::Ptr compressionDictionary, decompressionDictionary;

    JUCE_DECLARE_NON_COPYABLE (ZCompressorBase)
};

} // namespace zstd
