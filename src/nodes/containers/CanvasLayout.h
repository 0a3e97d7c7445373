#pragma once

#include "nodes/containers/NodeContainer.h"

/** How much room nodes take in the graph editor. Nothing here draws. */
namespace scriptnode::CanvasLayout
{

using Size = juce::Point<int>;

inline constexpr int headerHeight = 58, headerHeightWithParameters = 134;
inline constexpr Size foldedSize { 128, 24 };

/** Above the children of a container. */
int getHeaderHeight (const NodeBase& container);

/** The node's view, which shows no more than the title when it is folded. */
Size getViewSize (const NodeBase&);

/** The width that a comment adds to its node. */
int getCommentWidth (const NodeBase&);

/** The view and the comment beside it. */
Size getSizeWithComment (const NodeBase&);

/** What shows the knobs of all its macro parameters. */
int getMinWidth (const NodeContainer&);

/** The children of a container below each other: the width of the widest, but no less than that of the container, and the height of all. */
Size stackChildren (const NodeContainer&);

} // namespace scriptnode::CanvasLayout
