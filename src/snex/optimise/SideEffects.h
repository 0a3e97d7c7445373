#pragma once

#include "snex/nodes/Statement.h"

namespace snex::jit
{

/** Whether a program would notice that an expression is not evaluated, or at another moment. */
bool hasSideEffects (Operations::Statement&);

} // namespace snex::jit
