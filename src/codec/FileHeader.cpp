/*
 * Reads and writes the start of a file and turns its block table into positions. The constructor
 * takes the version byte first: old versions need nothing more, while later ones must pass the
 * check word before readCompressedFormat takes the rest. Leaving early keeps numChannels at 0, for
 * which getNumFrames gives 0 before it would divide by the frame size.
 */
#include "codec/FileHeader.h"

namespace olac
{

static constexpr std::array sampleRates { 44100.0, 48000.0, 88200.0, 96000.0 };

uint32_t createCheckWord (juce::Random& random)
{
    // For low = 0x0304 the product is 4 * 3 = 12, which gives the word 0x000c0304.
    const auto low = (uint32_t) random.nextInt ({ 2, 65535 });
    return low | ((low & 0xff) * (low >> 8)) << 16;
}

bool isValidCheckWord (uint32_t word) noexcept
{
    // Zero would pass the product test, as 0 == 0 * 0, so it is ruled out by itself.
    return word != 0 && word >> 16 == (word & 0xff) * ((word >> 8) & 0xff);
}

FileHeader::FileHeader (juce::InputStream& input)
    : version ((uint8_t) input.readByte()),
      fileSize (input.getTotalLength())
{
    if (isOldFormat())
    {
        headerSize = 1;
        // An empty stream also reads as version 0; the size tells it from a stereo file.
        numChannels = fileSize > 0 ? (version == 0 ? 2 : 1) : 0;
    }
    else if (version <= currentVersion && isValidCheckWord ((uint32_t) input.readInt()))
    {
        readCompressedFormat (input);
    }
}

void FileHeader::readCompressedFormat (juce::InputStream& input)
{
    input.readByte();   // how the file was encoded; nothing that a reader needs
    const auto format = (uint8_t) input.readByte();
    const auto numBlocks = (size_t) (uint32_t) input.readInt();
    const auto numBytes = 4 * numBlocks;

    // A damaged count is caught here, before it can ask for a huge table.
    if ((juce::int64) numBytes > fileSize - input.getPosition())
        return;

    blockOffsets.resize (numBlocks);

    if (numBytes > 0 && (size_t) input.read (blockOffsets.data(), numBytes) != numBytes)
        blockOffsets.clear();

    headerSize = input.getPosition();
    // The top two bits are the index of the rate, the four from bit 2 on the channels. Stereo at
    // 48000 Hz is written as 1 << 6 | 2 << 2 | 1 = 73.
    sampleRate = sampleRates[format >> 6];
    bitsPerSample = (format & 2) != 0 ? 24 : 16;
    numChannels = (format >> 2) & 0xf;

    if (numChannels > 2)
        numChannels = 0;
}

bool FileHeader::write (juce::OutputStream& output, juce::Random& random) const
{
    const auto rateIndex = canHoldSampleRate() ? std::find (sampleRates.begin(), sampleRates.end(), sampleRate) - sampleRates.begin() : 0;
    constexpr auto alwaysSet = 1;

    return output.writeByte ((char) version)
        && output.writeInt ((int) createCheckWord (random))
        && output.writeByte (0)
        && output.writeByte ((char) (rateIndex << 6 | numChannels << 2 | alwaysSet))
        && output.writeInt ((int) blockOffsets.size())
        && output.write (blockOffsets.data(), blockOffsets.size() * 4);
}

bool FileHeader::canHoldSampleRate() const noexcept
{
    return std::find (sampleRates.begin(), sampleRates.end(), sampleRate) != sampleRates.end();
}

juce::int64 FileHeader::getNumFrames() const noexcept
{
    if (numChannels == 0)
        return 0;

    return isOldFormat() ? (fileSize - headerSize) / getBytesPerFrame()
                         : getNumBlocks() * samplesPerBlock;
}

juce::String FileHeader::getFingerprint() const
{
    auto hash = 14695981039346656037ull;        // FNV-1a, with words for bytes
    const auto add = [&hash] (juce::int64 value) { hash = (hash ^ (uint64_t) value) * 1099511628211ull; };

    for (const auto offset : blockOffsets)
        add (offset);

    // The offsets don't show where the last block ends, so the size of all blocks goes in too. The
    // header's check word is random and stays out.
    add (fileSize - headerSize);
    return juce::String::toHexString ((juce::int64) hash);
}

juce::int64 FileHeader::getBlockPosition (juce::int64 blockIndex) const noexcept
{
    return blockIndex < getNumBlocks() ? headerSize + blockOffsets[(size_t) blockIndex] : fileSize;
}

} // namespace olac
