#pragma once

#include "snex/nodes/Statement.h"

namespace snex::jit::Operations
{

/** Whether the place that an expression names is written there, or gets another name under which it may be. */
bool mayBeChanged (const Expression&);

} // namespace snex::jit::Operations
