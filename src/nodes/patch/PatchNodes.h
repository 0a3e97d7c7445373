/*
 * Gives other code the node forms made for SoulPatch.
 */
#pragma once

#include "nodes/algorithm/NodeFactory.h"

namespace scriptnode::core
{

NodeForms getSoul();

} // namespace scriptnode::core
