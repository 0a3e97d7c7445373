#pragma once

#include <optional>
#include <span>

#include "base/events/OrvaEventBuffer.h"
#include "core/threads/VoiceIndex.h"
#include "nodes/NodeNames.h"

namespace scriptnode
{

/** No block and no frame has more channels. */
inline constexpr int maxChannels = 16;

/** The sample rate, channels and blocks that a node gets until it is prepared again. */
struct PrepareSpecs
{
    int numChannels = 0, blockSize = 0;
    double sampleRate = 0.0;
    VoiceIndex* voiceIndex = nullptr;    ///< none outside a graph; outlives the node

    /** A time in samples of this rate, rounded down. */
    int getNumSamples (double seconds) const noexcept    { return static_cast<int> (seconds * sampleRate); }

    bool operator== (const PrepareSpecs&) const = default;
};

/** A block of audio, which a node changes in place. */
struct ProcessData
{
    float** data = nullptr;
    int numChannels = 0, size = 0;
    OrvaEventBuffer* eventBuffer = nullptr;    ///< may be none
    std::optional<bool> shouldReset {};        ///< whether an envelope has made its voice silent; none without an envelope

    std::span<float> getChannel (int index) const noexcept    { return { data[index], static_cast<size_t> (size) }; }

    /** For `for (auto* channel : block.getChannels())`. */
    std::span<float* const> getChannels() const noexcept      { return { data, static_cast<size_t> (numChannels) }; }

    /** The largest absolute sample. */
    float getPeak() const noexcept;

    void clear() const noexcept;
    void fill (float value) const noexcept;
    void multiply (float gain) const noexcept;

    /** All channels follow one level, which moves on by the block. */
    void multiply (juce::SmoothedValue<float>& gain) const noexcept;
};

/** A frame as a block of one sample, for algorithms that do the same with both. */
struct FrameBlock : ProcessData
{
    FrameBlock (float* frame, int num) noexcept
    {
        data = channels.data();
        numChannels = num;
        size = 1;

        for (int i = 0; i < num; ++i)
            channels[static_cast<size_t> (i)] = frame + i;
    }

private:
    std::array<float*, maxChannels> channels;

    JUCE_DECLARE_NON_COPYABLE (FrameBlock)
};

} // namespace scriptnode
