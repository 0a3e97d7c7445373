#include "nodes/containers/FixedBlockNode.h"

namespace scriptnode
{

template <int N>
void FixedBlockNode<N>::processConverted (ProcessData& data)
{
    for (BlockPieces pieces (data); pieces.getNumLeft() > 0;)
        pieces.play (juce::jmin (N, pieces.getNumLeft()), [this] (ProcessData& piece) { processChildren (piece); });
}

template class FixedBlockNode<8>;
template class FixedBlockNode<16>;
template class FixedBlockNode<32>;
template class FixedBlockNode<64>;
template class FixedBlockNode<128>;
template class FixedBlockNode<256>;

} // namespace scriptnode
