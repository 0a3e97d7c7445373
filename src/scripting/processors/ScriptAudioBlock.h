#pragma once

#include <vector>
#include "base/data/VariantBuffer.h"

namespace orva
{

/** Lends blocks of audio to a script, one buffer for each channel.

    The buffers have memory of their own, since a script may keep them, while the block is gone after it was rendered. */
class ScriptAudioBlock
{
public:
    ScriptAudioBlock (int numChannels, int maximumSamples) : maxSamples (maximumSamples)
    {
        juce::Array<juce::var> array;

        for (int i = 0; i < numChannels; ++i)
        {
            buffers.push_back (new VariantBuffer (maxSamples));
            array.add (buffers.back().get());
        }

        channels = array;
    }

    int getNumChannels() const noexcept         { return static_cast<int> (buffers.size()); }

    /** An array of the buffers, and one of them. */
    const juce::var& getChannels() const noexcept   { return channels; }
    juce::var getChannel (int index) const          { return buffers[static_cast<size_t> (index)].get(); }

    /** Audio thread: calls function(), and takes over what it has written unless it answers false. */
    template <typename Function>
    void process (float* const* samples, int numSamples, Function&& function)
    {
        if (numSamples > maxSamples)
            return;

        for (size_t i = 0; i < buffers.size(); ++i)
        {
            auto& buffer = *buffers[i];
            buffer.buffer.setSize (1, numSamples, false, false, true);      // within its memory
            buffer.size = numSamples;
            buffer.buffer.copyFrom (0, 0, samples[i], numSamples);
        }

        if (! function())
            return;

        for (size_t i = 0; i < buffers.size(); ++i)
            std::copy_n (buffers[i]->buffer.getReadPointer (0), numSamples, samples[i]);
    }

private:
    const int maxSamples;
    std::vector<VariantBuffer::Ptr> buffers;
    juce::var channels;
};

} // namespace orva
