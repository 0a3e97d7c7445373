#pragma once

#include "codec/BitCompressors.h"
#include <optional>
#include <span>

namespace olac
{

/** The kinds of sub-block, as the type byte of their headers tells them. Its lower bits hold the packer's width. */
namespace SubBlockType
{
    static constexpr int widthMask = 0x1f, direct = 0x20, interpolated = 0xc0, firstInterpolated = 0x40;
}

/** A run of packed samples inside a channel block. */
class SubBlock
{
public:
    /** Takes the next sub-block off the bytes. Nothing when it is damaged or has more than maxSamples samples. */
    static std::optional<SubBlock> parse (std::span<const uint8_t>& bytes, int maxSamples) noexcept;

    int getNumSamples() const noexcept      { return numSamples; }
    bool isSilent() const noexcept          { return kind == Kind::direct && width == 0; }

    /** The values are differences to the samples of the last sub-block that can serve as a reference. */
    bool isRelative() const noexcept        { return kind == Kind::relative; }
    bool canBeReference() const noexcept    { return ! isRelative() && ! isSilent(); }

    /** Writes the samples, or the differences of a relative sub-block. */
    void unpack (int16_t* dest) const noexcept;

private:
    enum class Kind { direct, relative, interpolated };

    Kind kind = Kind::direct;
    int numSamples = 0, width = 0, residualWidth = 0;
    const uint8_t* data = nullptr;
};

/** Rebuilds samples from anchors, which are every fourth sample and the very last one, by straight lines between them.
    The residuals of the samples in between are subtracted. The number of samples is a multiple of 4. */
void interpolate (int16_t* dest, const int16_t* anchors, const int16_t* residuals, int numSamples) noexcept;

constexpr int getNumAnchors (int numSamples) noexcept       { return numSamples / 4 + 1; }
constexpr int getNumResiduals (int numSamples) noexcept     { return numSamples - getNumAnchors (numSamples); }

} // namespace olac
