#pragma once

#include "nodes/algorithm/NodeFactory.h"

/** The nodes of this folder, each from its own file. */
namespace scriptnode::dynamics
{

NodeForms getCompressor();
NodeForms getEnvelopeFollower();
NodeForms getGate();
NodeForms getLimiter();

} // namespace scriptnode::dynamics
