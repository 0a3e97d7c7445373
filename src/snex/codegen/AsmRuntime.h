#pragma once

#include <asmjit/asmjit.h>
#include "snex/codegen/MachineCode.h"

namespace snex::jit
{

struct MachineCode::Runtime
{
    asmjit::JitRuntime memory;
};

} // namespace snex::jit
