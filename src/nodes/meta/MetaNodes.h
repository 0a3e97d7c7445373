#pragma once

#include "nodes/algorithm/NodeFactory.h"

/** The nodes of this folder, each from its own file. */
namespace scriptnode::meta
{

NodeForms getWidthBandpass();
NodeForms getFilterDelay();
NodeForms getTremolo();
NodeForms getTransientDesigner();

} // namespace scriptnode::meta
