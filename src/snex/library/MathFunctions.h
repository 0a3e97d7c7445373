#pragma once

#include "snex/types/FunctionClass.h"

namespace snex::jit
{

/** The built-in object "Math". */
class MathFunctions final : public FunctionClass
{
public:
    MathFunctions();
};

} // namespace snex::jit
