#include "nodes/containers/SingleSampleBlock.h"

namespace scriptnode
{

void SingleSampleBlockX::processConverted (ProcessData& data)
{
    std::array<float, maxChannels> frame;
    const auto numChannels = static_cast<size_t> (data.numChannels);

    for (int i = 0; i < data.size; ++i)
    {
        for (size_t c = 0; c < numChannels; ++c)
            frame[c] = data.data[c][i];

        processChildrenSingle (frame.data(), data.numChannels);

        for (size_t c = 0; c < numChannels; ++c)
            data.data[c][i] = frame[c];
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

template <int N>
void SingleSampleBlock<N>::processConverted (ProcessData& data)
{
    const auto numChannels = static_cast<size_t> (juce::jmin (N, data.numChannels));

    for (int i = 0; i < data.size; ++i)
    {
        std::array<float, N> frame {};

        for (size_t c = 0; c < numChannels; ++c)
            frame[c] = data.data[c][i];

        processChildrenSingle (frame.data(), N);

        for (size_t c = 0; c < numChannels; ++c)
            data.data[c][i] = frame[c];
    }
}

template <int N>
void SingleSampleBlock<N>::processSingle (float* frame, int numChannels)
{
    if (! playing.isConverting)
        return processChildrenSingle (frame, numChannels);

    std::array<float, N> ownFrame {};
    const auto numShared = juce::jmin (N, numChannels);

    std::copy_n (frame, numShared, ownFrame.begin());
    processChildrenSingle (ownFrame.data(), N);
    std::copy_n (ownFrame.begin(), numShared, frame);
}

template class SingleSampleBlock<1>;
template class SingleSampleBlock<2>;

} // namespace scriptnode
