#pragma once

#include "nodes/algorithm/NodeFactory.h"

/** The nodes of this folder, each from its own file. */
namespace scriptnode::routing
{

NodeForms getSend();
NodeForms getReceive();
NodeForms getMsEncoder();
NodeForms getMsDecoder();
NodeForms getMatrix();

} // namespace scriptnode::routing
