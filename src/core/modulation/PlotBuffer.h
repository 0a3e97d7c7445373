#pragma once

#include <array>
#include <atomic>
#include <functional>
#include <juce_core/juce_core.h>

namespace orva
{

/** The values of one modulation on their way from the audio thread to a plot. Values that find it full are lost. */
class PlotBuffer
{
public:
    static constexpr int capacity = 8192;    // one slot stays free

    /** Audio thread. */
    void push (const float* values, int numValues) noexcept;

    /** Message thread: calls the function with every waiting value, oldest first. */
    template <typename Function>
    void drain (Function&& useValue)
    {
        const auto end = writeIndex.load (std::memory_order_acquire);
        auto i = readIndex.load (std::memory_order_relaxed);

        for (; i != end; i = (i + 1) % capacity)
            useValue (ring[static_cast<size_t> (i)]);

        readIndex.store (i, std::memory_order_release);
    }

    /** Message thread: what the values mean, set by the modulation that the buffer is attached to. */
    int mode = 0;
    std::function<juce::String (float)> valueToText;

private:
    std::array<float, capacity> ring {};
    std::atomic<int> writeIndex { 0 }, readIndex { 0 };
};

} // namespace orva
