#pragma once

#include "nodes/algorithm/NodeFactory.h"

/** The nodes of this folder, each from its own file. */
namespace scriptnode::stk
{

NodeForms getDelayA();
NodeForms getDelayL();
NodeForms getJCRev();
NodeForms getPRCRev();
NodeForms getChorus();
NodeForms getFormSwep();
NodeForms getPlucked();
NodeForms getGuitar();

} // namespace scriptnode::stk
