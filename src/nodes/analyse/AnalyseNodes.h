#pragma once

#include "nodes/algorithm/NodeFactory.h"

/** The nodes of this folder, each from its own file. */
namespace scriptnode::analyse
{

NodeForms getFft();
NodeForms getOscilloscope();

} // namespace scriptnode::analyse
