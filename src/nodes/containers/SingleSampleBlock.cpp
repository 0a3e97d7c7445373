#include "nodes/containers/SingleSampleBlock.h"

namespace scriptnode
{

template <int N>
void SingleSampleBlock<N>::processConverted (ProcessData& data)
{
    const auto isEnding = data.shouldReset;
    const auto numInFrame = N > 0 ? N : data.numChannels;
    const auto numShared = static_cast<size_t> (juce::jmin (numInFrame, data.numChannels));
    std::array<float, maxChannels> samples;
    FrameBlock frame (samples.data(), numInFrame);

    for (int i = 0; i < data.size; ++i)
    {
        for (size_t c = 0; c < numShared; ++c)
            samples[c] = data.data[c][i];

        std::fill (samples.begin() + numShared, samples.begin() + numInFrame, 0.0f);
        frame.events = data.events.from (i);
        frame.shouldReset = isEnding;
        processChildren (frame);

        for (size_t c = 0; c < numShared; ++c)
            data.data[c][i] = samples[c];

        data.shouldReset = frame.shouldReset;
    }
}

template class SingleSampleBlock<0>;
template class SingleSampleBlock<1>;
template class SingleSampleBlock<2>;

} // namespace scriptnode
