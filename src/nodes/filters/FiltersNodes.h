#pragma once

#include "nodes/algorithm/NodeFactory.h"

/** The nodes of this folder, each from its own file. */
namespace scriptnode::filters
{

NodeForms getConvolution();
NodeForms getFir();

} // namespace scriptnode::filters
