/*
 * Turns the floats of one block of one channel into bytes at the end of `data`. convertToFixed
 * first fills `samples` and `shifts`; then the shifts, a check word and the sub-blocks are written
 * in this order. A full block may choose the smaller of two forms for each sub-block, while a
 * shorter one is written directly and padded. `samples` and `shifts` are overwritten by each
 * block, so an encoder can't work on two blocks at once.
 */
#include "codec/BlockEncoder.h"
#include "codec/SubBlock.h"
#include <bit>
#include <cmath>

namespace olac
{

/** The number of bits that the packer for these values has. */
static int getPackedWidth (const int16_t* values, int numValues) noexcept
{
    // This may exceed the bits required: values that need 3 get the packer with 4, and the
    // sub-block header must name the latter.
    return packers[getRequiredBits (values, numValues)].getBitRate();
}

/** Every fourth sample and the very last one, and what a straight line between them misses of the others. */
struct InterpolatedSamples
{
    InterpolatedSamples (const int16_t* source, int numSamples) noexcept
        : numAnchors (getNumAnchors (numSamples)),
          numResiduals (getNumResiduals (numSamples))
    {
        for (int i = 0; i < numAnchors - 1; ++i)
            anchors[i] = source[4 * i];

        // The end sample is an anchor so that the samples after the last multiple of four lie
        // between two anchors as well.
        anchors[numAnchors - 1] = source[numSamples - 1];

        static constexpr int16_t none[getNumResiduals (samplesPerBlock)] {};
        int16_t prediction[samplesPerBlock];
        // With all residuals 0, this gives the bare straight lines.
        interpolate (prediction, anchors, none, numSamples);

        // A residual is prediction minus sample, so a reader has to subtract it. Large ones wrap:
        // 30000 - -30000 is stored as -5536, and 30000 + 5536 wraps back to -30000.
        for (int i = 0, numDone = 0; numDone < numResiduals; ++i)
            if (i % 4 != 0)
                residuals[numDone++] = (int16_t) (prediction[i] - source[i]);

        anchorWidth = getPackedWidth (anchors, numAnchors);
        residualWidth = getPackedWidth (residuals, numResiduals);
    }

    int getByteAmount() const noexcept
    {
        // Headers are left out, as both forms of sub-block have one of the same size.
        return packers[anchorWidth].getByteAmount (numAnchors) + packers[residualWidth].getByteAmount (numResiduals);
    }

    const int numAnchors, numResiduals;
    int anchorWidth, residualWidth;
    int16_t anchors[getNumAnchors (samplesPerBlock)], residuals[getNumResiduals (samplesPerBlock)];
};

//==============================================================================
void BlockEncoder::encodeBlock (const float* source, int numSamples, const EncoderOptions& options, juce::Random& random)
{
    convertToFixed (source, numSamples, options);
    data.insert (data.end(), shifts.begin(), shifts.end());

    const auto checkWord = createCheckWord (random);

    for (int i = 0; i < 4; ++i)
        data.push_back ((uint8_t) (checkWord >> (8 * i)));

    if (numSamples == samplesPerBlock)
        writeFullBlock (options);
    else
        writeLastBlock (numSamples, options.subBlockWidth);
}

void BlockEncoder::convertToFixed (const float* source, int numSamples, const EncoderOptions& options)
{
    for (int i = 0; i < numSamples; ++i)
    {
        // NaN becomes 0, as it can't be rounded to an integer. The limits are symmetric: -1.5
        // gives -32767, and -32768 doesn't occur.
        const auto value = std::isnan (source[i]) ? 0.0 : (double) source[i] * 32767.0;
        samples[i] = (int16_t) std::lrint (juce::jlimit (-32767.0, 32767.0, value));
    }

    // Clears the shifts of the block before; without normalisation the zeros are written as they
    // are.
    shifts = {};

    if (options.normalisation == EncoderOptions::Normalisation::perChunk)
        for (int i = 0; i < numSamples; i += samplesPerChunk)
            normaliseChunk (source, i, juce::jmin (samplesPerChunk, numSamples - i), options);
}

void BlockEncoder::normaliseChunk (const float* source, int firstSample, int numSamples, const EncoderOptions& options)
{
    const auto requiredBits = getRequiredBits (samples + firstSample, numSamples);
    // A peak of 1000 needs 11 bits, so the shift is 5 and the peak becomes about 32000. It is at
    // most 8, however quiet the chunk.
    const auto shift = juce::jmin (16 - requiredBits, 8);

    if (requiredBits == 0 || shift < options.normalisationThreshold)
        return;

    shifts[(size_t) (firstSample / samplesPerChunk)] = (uint8_t) shift;

    // Scaling the floats again keeps detail that rounding had removed: 0.01 was rounded to 328 and
    // gets shift 6, which gives 20970 here instead of 328 * 64 = 20992.
    for (int i = firstSample; i < firstSample + numSamples; ++i)
        samples[i] = std::isnan (source[i]) ? int16_t {} : (int16_t) (source[i] * (float) (1 << shift) * 32767.0f);
}

void BlockEncoder::writeFullBlock (const EncoderOptions& options)
{
    const auto start = data.size();
    const auto interpolates = options.interpolate && getRequiredBits (samples, samplesPerBlock) > options.wholeBlockBitLimit;

    // The sub-block width must divide the block length, or the last sub-block would reach past the
    // samples.
    for (int i = 0; i < samplesPerBlock; i += options.subBlockWidth)
    {
        if (interpolates)
            writeSmallestSubBlock (samples + i, options.subBlockWidth);
        else
            writeDirectSubBlock (samples + i, options.subBlockWidth);
    }

    // Many small sub-blocks can outgrow the plain samples through their headers. Then they are
    // dropped for a single 16-bit sub-block; the shifts and check word before `start` stay.
    if (data.size() - start > sizeof (samples))
    {
        data.resize (start);
        writeSubBlockHeader (SubBlockType::direct | 16, samplesPerBlock);
        pack (samples, samplesPerBlock, 16);
    }
}

void BlockEncoder::writeLastBlock (int numSamples, int subBlockWidth)
{
    for (int i = 0; i < numSamples; i += subBlockWidth)
        writeDirectSubBlock (samples + i, juce::jmin (subBlockWidth, numSamples - i));

    // A sub-block of width 0 has no data, so these three bytes fill the block up to its full
    // length with zeros.
    writeSubBlockHeader (SubBlockType::direct, samplesPerBlock - numSamples);
}

void BlockEncoder::writeDirectSubBlock (const int16_t* source, int numSamples)
{
    const auto width = getPackedWidth (source, numSamples);
    writeSubBlockHeader (SubBlockType::direct | width, numSamples);
    pack (source, numSamples, width);
}

void BlockEncoder::writeSmallestSubBlock (const int16_t* source, int numSamples)
{
    const InterpolatedSamples interpolated (source, numSamples);

    // On a tie the direct form wins.
    if (interpolated.getByteAmount() >= packers[getPackedWidth (source, numSamples)].getByteAmount (numSamples))
    {
        writeDirectSubBlock (source, numSamples);
        return;
    }

    // Lengths are stored here as a power of two, 64 as 6, so other lengths can't be interpolated.
    // The residual width takes the high byte of the value.
    const auto logOfLength = std::countr_zero ((unsigned) numSamples);
    writeSubBlockHeader (SubBlockType::interpolated | interpolated.anchorWidth, interpolated.residualWidth << 8 | logOfLength);
    pack (interpolated.anchors, interpolated.numAnchors, interpolated.anchorWidth);
    pack (interpolated.residuals, interpolated.numResiduals, interpolated.residualWidth);
}

void BlockEncoder::writeSubBlockHeader (int type, int value)
{
    for (const auto byte : { type, value, value >> 8 })
        data.push_back ((uint8_t) byte);
}

void BlockEncoder::pack (const int16_t* source, int numSamples, int width)
{
    const auto start = data.size();
    // resize may move the data, so the pointer is taken afterwards. It also zeroes the bytes that
    // a packer counts but doesn't write.
    data.resize (start + (size_t) packers[width].getByteAmount (numSamples));
    packers[width].compress (data.data() + start, source, numSamples);
}

} // namespace olac
