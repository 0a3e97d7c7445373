#include "nodes/containers/MultiChannelNode.h"

namespace scriptnode
{

NodeContainer::Playing MultiChannelNode::arrange (const PrepareSpecs& own) const
{
    auto result = ParallelNode::arrange (own);
    int firstChannel = 0;

    for (auto& child : result.children)
    {
        child.specs.numChannels = child.node->getNumChannels();
        child.firstChannel = firstChannel;
        firstChannel += child.specs.numChannels;
    }

    // Children whose channels don't exist are not played.
    std::erase_if (result.children, [] (auto& child) { return child.firstChannel + child.specs.numChannels > maxChannels; });
    return result;
}

void MultiChannelNode::process (ProcessData& data)
{
    for (auto& child : playing.children)
        if (const auto numChannels = child.specs.numChannels; child.firstChannel + numChannels <= data.numChannels)
        {
            ProcessData part { data.data + child.firstChannel, numChannels, data.size, data.events };
            child.node->process (part);
        }
}

void MultiChannelNode::handleOrvaEvent (OrvaEvent& event)
{
    for (auto& child : playing.children)
    {
        auto copy = event;
        child.node->handleOrvaEvent (copy);
    }
}

void MultiChannelNode::onChannelCountChange (NodeBase* cause)
{
    const auto isLocked = [] (const juce::ValueTree& child) -> bool { return child[PropertyIds::LockNumChannels]; };
    const auto getCount = [] (const juce::ValueTree& child) { return juce::jlimit (0, maxChannels, static_cast<int> (child[PropertyIds::NumChannels])); };

    const auto children = getNodesTree();
    auto numLeft = getNumChannels(), numSharing = children.getNumChildren();

    for (const auto& child : children)
        if (isLocked (child))
        {
            numLeft -= getCount (child);
            --numSharing;
        }

    if (numSharing <= 0)
        return;

    const auto share = numLeft / numSharing;

    for (auto child : children)
    {
        if (isLocked (child))
            continue;

        if (cause == nullptr || child != cause->getValueTree())
            child.setProperty (PropertyIds::NumChannels, juce::jmax (0, juce::jmin (numLeft, share)), nullptr);

        numLeft -= getCount (child);
    }
}

} // namespace scriptnode
