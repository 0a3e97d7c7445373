#pragma once

#include <array>
#include <vector>
#include <juce_audio_basics/juce_audio_basics.h>
#include "base/threads/Relaxed.h"

namespace orva
{

/** The last stretch of a stereo signal: the audio thread writes it, displays read it whole.

    Displays choose the size. It changes as soon as nobody is inside the buffer, and writers never wait for it. */
class AnalyserRingBuffer : private juce::AsyncUpdater
{
public:
    ~AnalyserRingBuffer() override    { cancelPendingUpdate(); }

    /** In samples per channel; 0 turns the recording off. The buffer starts anew with silence. Not on the audio thread. */
    void setSize (int numSamples)
    {
        requestedSize = juce::jmax (0, numSamples);
        handleAsyncUpdate();
    }

    /** The size that was asked for last. */
    int getSize() const noexcept      { return requestedSize; }

    /** Audio thread. Both channels may be the same. Samples that come during a change of size are dropped. */
    void write (const float* left, const float* right, int numSamples) noexcept
    {
        const Access access (*this);
        const auto size = access ? static_cast<int> (channels[0].size()) : 0;

        if (size == 0)
            return;

        auto index = writeIndex.get();

        for (int i = juce::jmax (0, numSamples - size); i < numSamples; ++i)
        {
            channels[0][static_cast<size_t> (index)] = left[i];
            channels[1][static_cast<size_t> (index)] = right[i];
            index = index + 1 < size ? index + 1 : 0;
        }

        writeIndex = index;
    }

    /** Copies all there is, oldest first, and gives the destination two channels of that size. A block that is being written
        may be there in part. False while the size changes: the destination then keeps what it has. */
    bool read (juce::AudioBuffer<float>& destination) const
    {
        const Access access (*this);

        if (! access)
            return false;

        const auto size = static_cast<int> (channels[0].size());
        const auto start = writeIndex.get();
        destination.setSize (2, size, false, false, true);

        for (int c = 0; c < 2; ++c)
            for (int i = 0; i < size; ++i)
                destination.setSample (c, i, channels[static_cast<size_t> (c)][static_cast<size_t> ((start + i) % size)]);

        return true;
    }

    /** Any thread: silence, and the next samples go where they would have gone. */
    void clear() noexcept
    {
        if (const Access access (*this); access)
            for (auto& channel : channels)
                std::fill (channel.begin(), channel.end(), 0.0f);
    }

private:
    static constexpr int changesSize = -1;

    /** Keeps the size as it is while in scope; false when it is changing. */
    class Access
    {
    public:
        explicit Access (const AnalyserRingBuffer& b) noexcept : buffer (b)
        {
            auto count = buffer.numInside.load();

            while (count != changesSize && ! isInside)
                isInside = buffer.numInside.compare_exchange_weak (count, count + 1);
        }

        ~Access() noexcept
        {
            if (isInside)
                --buffer.numInside;
        }

        explicit operator bool() const noexcept    { return isInside; }

    private:
        const AnalyserRingBuffer& buffer;
        bool isInside = false;

        JUCE_DECLARE_NON_COPYABLE (Access)
    };

    void handleAsyncUpdate() override
    {
        auto nobody = 0;

        if (! numInside.compare_exchange_strong (nobody, changesSize))
            return triggerAsyncUpdate();

        for (auto& channel : channels)
            channel = std::vector<Relaxed<float>> (static_cast<size_t> (requestedSize.get()));

        writeIndex = 0;
        numInside = 0;
    }

    std::array<std::vector<Relaxed<float>>, 2> channels;
    Relaxed<int> requestedSize { 0 }, writeIndex { 0 };
    mutable std::atomic<int> numInside { 0 };
};

} // namespace orva
