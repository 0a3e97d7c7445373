#include "codec/SubBlock.h"
#include "codec/FileHeader.h"

namespace olac
{

/** Takes a number of bytes off the front. Null when there are fewer. */
static const uint8_t* takeBytes (std::span<const uint8_t>& bytes, int numBytes) noexcept
{
    if (bytes.size() < (size_t) numBytes)
        return nullptr;

    const auto* start = bytes.data();
    bytes = bytes.subspan ((size_t) numBytes);
    return start;
}

std::optional<SubBlock> SubBlock::parse (std::span<const uint8_t>& bytes, int maxSamples) noexcept
{
    const auto* header = takeBytes (bytes, 3);

    if (header == nullptr)
        return {};

    const int type = header[0];
    const int count = header[1] | header[2] << 8;
    SubBlock result;
    result.width = type & SubBlockType::widthMask;
    result.numSamples = count;

    if (type >= SubBlockType::firstInterpolated)
    {
        const auto logOfLength = count & 0x1f;
        result.kind = Kind::interpolated;
        result.numSamples = logOfLength <= 12 ? 1 << logOfLength : 0;
        result.residualWidth = (count >> 8) & SubBlockType::widthMask;

        if (result.numSamples < 4)
            return {};
    }
    else if ((type & SubBlockType::direct) == 0)
    {
        result.kind = Kind::relative;
    }

    if (result.numSamples > maxSamples || juce::jmax (result.width, result.residualWidth) > BitCompressorSet::maxBits)
        return {};

    const auto numBytes = result.kind == Kind::interpolated
                            ? packers[result.width].getByteAmount (getNumAnchors (result.numSamples))
                                + packers[result.residualWidth].getByteAmount (getNumResiduals (result.numSamples))
                            : packers[result.width].getByteAmount (result.numSamples);

    result.data = takeBytes (bytes, numBytes);
    return result.data != nullptr ? std::optional (result) : std::nullopt;
}

void SubBlock::unpack (int16_t* dest) const noexcept
{
    if (kind != Kind::interpolated)
    {
        packers[width].decompress (dest, data, numSamples);
        return;
    }

    int16_t anchors[getNumAnchors (samplesPerBlock)];
    int16_t residuals[getNumResiduals (samplesPerBlock)];

    packers[width].decompress (anchors, data, getNumAnchors (numSamples));

    packers[residualWidth].decompress (residuals, data + packers[width].getByteAmount (getNumAnchors (numSamples)),
                                       getNumResiduals (numSamples));
    interpolate (dest, anchors, residuals, numSamples);
}

void interpolate (int16_t* dest, const int16_t* anchors, const int16_t* residuals, int numSamples) noexcept
{
    const auto lastAnchor = numSamples / 4 - 1;

    for (int i = 0; i < lastAnchor; ++i, dest += 4, residuals += 3)
    {
        const int left = anchors[i], right = anchors[i + 1];
        dest[0] = (int16_t) left;
        dest[1] = (int16_t) ((3 * left + right) / 4 - residuals[0]);
        dest[2] = (int16_t) ((left + right) / 2 - residuals[1]);
        dest[3] = (int16_t) ((left + 3 * right) / 4 - residuals[2]);
    }

    // The last group ends on an anchor, so its lines have three steps.
    const int left = anchors[lastAnchor], right = anchors[lastAnchor + 1];
    dest[0] = (int16_t) left;
    dest[1] = (int16_t) ((2 * left + right) / 3 - residuals[0]);
    dest[2] = (int16_t) ((left + 2 * right) / 3 - residuals[1]);
    dest[3] = (int16_t) right;
}

} // namespace olac
