#include "nodes/containers/SingleSampleBlock.h"

namespace scriptnode
{

void SingleSampleBlockX::processFrames (ProcessData& data, int numInFrame)
{
    const auto isEnding = data.shouldReset;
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

//==============================================================================
template <int N>
NodeContainer::Playing SingleSampleBlock<N>::arrange (const PrepareSpecs& own) const
{
    auto result = SingleSampleBlockX::arrange (own);

    if (result.isConverting)
        for (auto& child : result.children)
            child.specs.numChannels = N;

    return result;
}

template class SingleSampleBlock<1>;
template class SingleSampleBlock<2>;

} // namespace scriptnode
