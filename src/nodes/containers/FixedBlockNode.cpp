#include "nodes/containers/FixedBlockNode.h"

namespace scriptnode
{

template <int N>
void FixedBlockNode<N>::processConverted (ProcessData& data)
{
    if (data.size < N)
        return processChildren (data);

    const auto isEnding = data.shouldReset;
    std::array<float*, maxChannels> channels;
    std::copy_n (data.data, data.numChannels, channels.begin());

    for (int numLeft = data.size; numLeft > 0; numLeft -= N)
    {
        ProcessData piece { channels.data(), data.numChannels, juce::jmin (N, numLeft), nullptr, isEnding };
        processChildren (piece);
        data.shouldReset = piece.shouldReset;

        for (int i = 0; i < data.numChannels; ++i)
            channels[static_cast<size_t> (i)] += piece.size;
    }
}

template class FixedBlockNode<8>;
template class FixedBlockNode<16>;
template class FixedBlockNode<32>;
template class FixedBlockNode<64>;
template class FixedBlockNode<128>;
template class FixedBlockNode<256>;

} // namespace scriptnode
