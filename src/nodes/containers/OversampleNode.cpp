#include "nodes/containers/OversampleNode.h"
#include "nodes/network/DspNetwork.h"

namespace scriptnode
{

template <int N>
OversampleNode<N>::OversampleNode (DspNetwork& network, const juce::ValueTree& tree)
    : ConvertingNode (network, tree), oversampler (juce::roundToInt (std::log2 (N)))
{
}

template <int N>
bool OversampleNode<N>::convertsBlocks (const PrepareSpecs& own) const
{
    constexpr auto maxFactor = 256.0;       // four containers of 16x would need millions of samples for a block
    return ! isBypassed() && own.sampleRate * N <= getNetwork()->getSpecs().sampleRate * maxFactor;
}

template <int N>
void OversampleNode<N>::prepare (const PrepareSpecs& specs)
{
    ConvertingNode::prepare (specs);
    oversampler.prepare (specs.numChannels, specs.blockSize);
    filterStates.assign (oversampler.getStateSize() * (getLink().isPolyphonic ? VoiceIndex::numSlots : 1), 0.0f);
}

template <int N>
size_t OversampleNode<N>::getNumBytesFor (const PrepareSpecs& specs) const
{
    return ConvertingNode::getNumBytesFor (specs) + NodeBase::getNumBytesFor (specs) * 2 * N;
}

template <int N>
void OversampleNode<N>::forgetOwnInput()
{
    if (const auto size = oversampler.getStateSize(); size > 0)
    {
        const auto isOneVoice = getLink().isPolyphonic && isStartingVoice();
        auto* first = filterStates.data() + (isOneVoice ? size * static_cast<size_t> (getLink().voiceIndex.getSlot()) : 0);
        std::fill_n (first, isOneVoice ? size : filterStates.size(), 0.0f);
    }
}

template <int N>
void OversampleNode<N>::processConverted (ProcessData& data)
{
    auto* state = filterStates.data();

    if (getLink().isPolyphonic)
        state += oversampler.getStateSize() * static_cast<size_t> (getLink().voiceIndex.getSlot());

    std::array<float*, maxChannels> channels;
    std::copy_n (oversampler.processUp (data.data, data.numChannels, data.size, state), data.numChannels, channels.begin());

    ProcessData longer { channels.data(), data.numChannels, data.size * N, data.events.atRate (N), data.shouldReset };
    processChildren (longer);
    data.shouldReset = longer.shouldReset;

    oversampler.processDown (data.data, data.numChannels, data.size, state);
}

template class OversampleNode<2>;
template class OversampleNode<4>;
template class OversampleNode<8>;
template class OversampleNode<16>;

} // namespace scriptnode
