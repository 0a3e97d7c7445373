#pragma once

#include "studio/graph/UserEdit.h"

namespace scriptnode
{

/** Whether the node plays a program that can be edited. */
bool hasProgram (const NodeBase&);

/** Opens the program of a node in the playground, in place of the panel in which the caller is. The node gets each text that compiles. */
void showCodeEditor (NodeBase&, juce::Component& caller);

} // namespace scriptnode
