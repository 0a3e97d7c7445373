#pragma once

#include "nodes/algorithm/NodeFactory.h"

/** The nodes of this folder, each from its own file. */
namespace scriptnode::math
{

} // namespace scriptnode::math
