#include "nodes/NodeFactories.h"
#include "nodes/containers/ChainNode.h"
#include "nodes/containers/FixedBlockNode.h"
#include "nodes/containers/MidiChainNode.h"
#include "nodes/containers/ModulationChainNode.h"
#include "nodes/containers/MultiChannelNode.h"
#include "nodes/containers/OversampleNode.h"
#include "nodes/containers/SingleSampleBlock.h"
#include "nodes/containers/SplitNode.h"

namespace scriptnode
{

/** Containers have one form for all graphs: what they keep for each voice, they keep when the graph has voices. */
template <typename Container>
static NodeForms getContainerForms()
{
    const auto create = [] (DspNetwork& network, juce::ValueTree tree) -> NodeBase::Ptr { return new Container (network, tree); };
    return { { create, sizeof (Container) }, {} };
}

const NodeFactory& getContainerFactory()
{
    static const NodeFactory factory ("container", std::to_array<NodeFactory::Row> ({
        { "chain", getContainerForms<ChainNode> },
        { "split", getContainerForms<SplitNode> },
        { "multi", getContainerForms<MultiChannelNode> },
        { "modchain", getContainerForms<ModulationChainNode> },
        { "midichain", getContainerForms<MidiChainNode> },
        { "frame1_block", getContainerForms<SingleSampleBlock<1>> },
        { "frame2_block", getContainerForms<SingleSampleBlock<2>> },
        { "framex_block", getContainerForms<SingleSampleBlock<0>> },
        { "oversample2x", getContainerForms<OversampleNode<2>> },
        { "oversample4x", getContainerForms<OversampleNode<4>> },
        { "oversample8x", getContainerForms<OversampleNode<8>> },
        { "oversample16x", getContainerForms<OversampleNode<16>> },
        { "fix8_block", getContainerForms<FixedBlockNode<8>> },
        { "fix16_block", getContainerForms<FixedBlockNode<16>> },
        { "fix32_block", getContainerForms<FixedBlockNode<32>> },
        { "fix64_block", getContainerForms<FixedBlockNode<64>> },
        { "fix128_block", getContainerForms<FixedBlockNode<128>> },
        { "fix256_block", getContainerForms<FixedBlockNode<256>> } }));

    return factory;
}

} // namespace scriptnode
