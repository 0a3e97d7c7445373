#include "nodes/containers/SplitNode.h"

namespace scriptnode
{

void SplitNode::prepare (const PrepareSpecs& specs)
{
    input.setSize (specs.numChannels, specs.blockSize);
    copy.setSize (specs.numChannels, specs.blockSize);
}

size_t SplitNode::getNumBytesFor (const PrepareSpecs& specs) const    { return NodeBase::getNumBytesFor (specs) * 2; }

void SplitNode::process (ProcessData& data)
{
    if (isBypassed() || playing.children.empty())
        return;

    using Vector = juce::FloatVectorOperations;

    for (int i = 0; i < data.numChannels; ++i)
        Vector::copy (input.getWritePointer (i), data.data[i], data.size);

    // The first child works in place. Where it is bypassed, the input itself is its part of the sum.
    for (auto& child : playing.children)
    {
        if (child.node->isBypassed())
            continue;

        if (&child == &playing.children.front())
        {
            child.node->process (data);
            continue;
        }

        for (int i = 0; i < data.numChannels; ++i)
            Vector::copy (copy.getWritePointer (i), input.getReadPointer (i), data.size);

        ProcessData part { const_cast<float**> (copy.getArrayOfWritePointers()), data.numChannels, data.size, data.eventBuffer };
        child.node->process (part);

        for (int i = 0; i < data.numChannels; ++i)
            Vector::add (data.data[i], copy.getReadPointer (i), data.size);
    }
}

void SplitNode::processSingle (float* frame, int numChannels)
{
    if (isBypassed())
        return;

    std::array<float, maxChannels> inputFrame, copyOfFrame;
    std::copy_n (frame, numChannels, inputFrame.begin());

    for (auto& child : playing.children)
    {
        if (&child == &playing.children.front())
        {
            child.node->processSingle (frame, numChannels);
            continue;
        }

        copyOfFrame = inputFrame;
        child.node->processSingle (copyOfFrame.data(), numChannels);

        for (int i = 0; i < numChannels; ++i)
            frame[i] += copyOfFrame[static_cast<size_t> (i)];
    }
}

} // namespace scriptnode
