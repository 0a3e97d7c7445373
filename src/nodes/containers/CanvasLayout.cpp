#include "nodes/containers/CanvasLayout.h"
#include "nodes/algorithm/WrapperNode.h"
#include "nodes/containers/ModulationChainNode.h"

namespace scriptnode
{

namespace CanvasLayout
{
    int getHeaderHeight (const NodeBase& container)
    {
        return container.getValueTree()[PropertyIds::ShowParameters] ? headerHeightWithParameters : headerHeight;
    }

    Size getViewSize (const NodeBase& node)
    {
        const auto position = node.getPositionInCanvas ({});
        return node.getValueTree()[PropertyIds::Folded] ? foldedSize : Size (position.getWidth(), position.getHeight());
    }

    int getCommentWidth (const NodeBase& node)
    {
        const auto& comment = node.getHelpManager();
        const auto isShown = comment.getCommentHeight() > 0.0f && ! static_cast<bool> (node.getValueTree()[PropertyIds::Folded]);
        return isShown ? juce::roundToInt (comment.getCommentWidth() + 30.0f) : 0;
    }

    Size getSizeWithComment (const NodeBase& node)
    {
        const auto view = getViewSize (node);
        const auto commentWidth = getCommentWidth (node);

        if (commentWidth == 0)
            return view;

        return { view.x + commentWidth, juce::jmax (view.y, juce::roundToInt (node.getHelpManager().getCommentHeight() + 20.0f)) };
    }

    int getMinWidth (const NodeContainer& container)
    {
        return juce::jmax (128, static_cast<int> (container.getParameters().size()) * 100 + 50);
    }

    Size stackChildren (const NodeContainer& container)
    {
        Size sum { getMinWidth (container), 0 };

        for (auto& child : container.getChildren())
        {
            const auto size = getSizeWithComment (*child);
            sum = { juce::jmax (sum.x, size.x), sum.y + size.y + 10 };
        }

        return sum;
    }
}

using namespace CanvasLayout;

static juce::Rectangle<int> placeView (const NodeBase& node, juce::Point<int> topLeft, Size size)
{
    if (node.getValueTree()[PropertyIds::Folded])
        size = foldedSize;

    return { topLeft.x, topLeft.y, size.x, size.y };
}

/** The most knobs in a row that leave no gap in the last one. */
static int getKnobsPerRow (int numKnobs)
{
    for (int perRow : { 5, 4, 3, 2 })
        if (numKnobs % perRow == 0)
            return perRow;

    return juce::jmin (numKnobs, 4);
}

juce::Rectangle<int> WrapperNode::getPositionInCanvas (juce::Point<int> topLeft) const
{
    auto& algorithm = const_cast<WrapperNode*> (this)->getAlgorithm();
    const auto numKnobs = static_cast<int> (getParameters().size());
    Size size { juce::jmax (256, algorithm.getExtraWidth()) + 20, algorithm.getExtraHeight() + 44 };

    if (numKnobs > 0)
    {
        const auto perRow = getKnobsPerRow (numKnobs), numRows = (numKnobs + perRow - 1) / perRow;
        size = { juce::jmax (perRow * 100, algorithm.getExtraWidth()) + 20, size.y + numRows * 66 };
    }

    return placeView (*this, topLeft, size);
}

juce::Rectangle<int> SerialNode::getPositionInCanvas (juce::Point<int> topLeft) const
{
    const auto children = stackChildren (*this);
    return placeView (*this, topLeft, { children.x + 20, getHeaderHeight (*this) + children.y + 24 });
}

juce::Rectangle<int> ModulationChainNode::getPositionInCanvas (juce::Point<int> topLeft) const
{
    const auto children = stackChildren (*this);
    return { topLeft.x, topLeft.y, children.x + 20, getHeaderHeight (*this) + children.y + 24 };
}

juce::Rectangle<int> ParallelNode::getPositionInCanvas (juce::Point<int> topLeft) const
{
    const auto children = getChildren();
    const auto top = getHeaderHeight (*this);

    if (children.empty())
        return { topLeft.x, topLeft.y, getMinWidth (*this) + 10, top + 34 };

    int x = 10, bottom = top;

    for (auto& child : children)
    {
        const auto size = getSizeWithComment (*child);
        bottom = juce::jmax (bottom, top + size.y);
        x += size.x + 10;
    }

    return { topLeft.x, topLeft.y, juce::jmax (x, getMinWidth (*this) + 20), bottom + 34 };
}

} // namespace scriptnode
