#pragma once

#include "nodes/algorithm/NodeFactory.h"

/** The nodes of this folder, each from its own file. They belong to the library "core". */
namespace scriptnode::core
{

NodeForms getJit();
NodeForms getSimpleJit();

} // namespace scriptnode::core
