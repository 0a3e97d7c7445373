#pragma once

#include "studio/graph/UserEdit.h"

namespace scriptnode
{

/** Opens the program of a node in the playground, in place of the panel in which the caller is. Does nothing for a node without the
    setting "Code". */
void showCodeEditor (NodeBase&, juce::Component& caller);

} // namespace scriptnode
