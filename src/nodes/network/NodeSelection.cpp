#include "nodes/network/NodeSelection.h"

namespace scriptnode
{

void NodeSelection::addToSelection (NodeBase& node, juce::ModifierKeys keys)
{
    if (keys.isAnyModifierKeyDown())
        for (auto* parent = node.getParentNode(); parent != nullptr; parent = parent->getParentNode())
            if (isSelected (*parent))
                return;

    if (keys.isShiftDown())
        nodes.addToSelection (&node);
    else if (keys.isCommandDown() && isSelected (node))
        nodes.deselect (&node);
    else if (keys.isCommandDown())
        nodes.addToSelection (&node);
    else
        nodes.selectOnly (&node);
}

void NodeSelection::changeListenerCallback (juce::ChangeBroadcaster*)
{
    listeners.call ([this] (Listener& listener) { listener.onSelectionChanged (getSelection()); });
}

} // namespace scriptnode
