#pragma once

#include "snex/nodes/Function.h"

namespace snex::jit::Operations
{

/** Lets calls of a function be replaced by copies of its body, which must be complete. */
Inliner::Ptr createFunctionInliner (const Function&);

} // namespace snex::jit::Operations
