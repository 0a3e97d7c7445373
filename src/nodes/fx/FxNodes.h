#pragma once

#include "nodes/algorithm/NodeFactory.h"

/** The nodes of this folder, each from its own file. */
namespace scriptnode::fx
{

NodeForms getBitCrush();
NodeForms getHaas();
NodeForms getPhaseDelay();
NodeForms getReverb();
NodeForms getSampleAndHold();

} // namespace scriptnode::fx
