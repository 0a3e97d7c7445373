#pragma once

#include <juce_core/juce_core.h>

namespace olac
{

/** One channel of signed 16-bit samples, in memory of its own or of somebody else. */
class FixedChannel
{
public:
    /** Gives the channel fresh, silent memory of its own. When there isn't enough, the size becomes 0. */
    void setSize (int numSamples)
    {
        outside = nullptr;
        owned.calloc ((size_t) juce::jmax (0, numSamples));
        size = owned != nullptr ? juce::jmax (0, numSamples) : 0;
    }

    /** Uses memory that the caller keeps alive. */
    void referTo (int16_t* samples, int numSamples) noexcept
    {
        owned.free();
        outside = samples;
        size = numSamples;
    }

    int getSize() const noexcept                { return size; }

    /** Null for an index at or beyond the size. */
    int16_t* getSamples (int index = 0) const noexcept
    {
        return juce::isPositiveAndBelow (index, size) ? (outside != nullptr ? outside : owned.get()) + index : nullptr;
    }

private:
    juce::HeapBlock<int16_t> owned;
    int16_t* outside = nullptr;
    int size = 0;
};

} // namespace olac
