#pragma once

#include <juce_core/juce_core.h>
#include <vector>

namespace olac
{

/** Every block holds this many samples of each channel; the last one of a file is padded with silence. */
static constexpr int samplesPerBlock = 4096;

/** A block's samples are scaled in chunks of this many. */
static constexpr int samplesPerChunk = 1024;
static constexpr int chunksPerBlock = samplesPerBlock / samplesPerChunk;

/** The start of an OLAC file.

    Versions 2 and 3 hold compressed blocks and a table that tells where each of them starts. The old versions 0 (stereo)
    and 1 (mono) hold plain 16-bit samples after their version byte. */
class FileHeader
{
public:
    static constexpr uint8_t currentVersion = 3;
    static constexpr double oldFormatSampleRate = 44100.0;

    /** An empty header of the current version, to be filled by a writer. */
    FileHeader() = default;

    /** Reads the header at the stream's position. What is damaged gives a header without channels and blocks. */
    explicit FileHeader (juce::InputStream& input);

    /** Writes a header of the current version. */
    bool write (juce::OutputStream& output, juce::Random& random) const;

    bool isOldFormat() const noexcept       { return version < 2; }
    bool hasNormalisation() const noexcept  { return version >= 3; }
    juce::int64 getNumFrames() const noexcept;
    bool canHoldSampleRate() const noexcept;
    int getBytesPerFrame() const noexcept   { return 2 * numChannels; }

    /** Position of a block in the file. The position after the last block is the end of the file. */
    juce::int64 getBlockPosition (juce::int64 blockIndex) const noexcept;
    juce::int64 getNumBlocks() const noexcept   { return (juce::int64) blockOffsets.size(); }

    /** Tells a file from others, since the sizes of its blocks follow from what they hold. Sample maps keep it, so an encoder must go on making
        the same blocks of the same audio. */
    juce::String getFingerprint() const;

    uint8_t version = currentVersion;
    int numChannels = 0;
    double sampleRate = oldFormatSampleRate;
    int bitsPerSample = 16;
    std::vector<uint32_t> blockOffsets;     // counted from the end of the header
    juce::int64 headerSize = 0, fileSize = 0;

private:
    void readCompressedFormat (juce::InputStream& input);
};

/** Headers and blocks carry a number that holds the product of its own two lowest bytes. */
uint32_t createCheckWord (juce::Random& random);
bool isValidCheckWord (uint32_t word) noexcept;

} // namespace olac
