#include "snex/codegen/MachineCode.h"

#include <asmjit/asmjit.h>

namespace snex::jit
{

struct MachineCode::Runtime
{
    asmjit::JitRuntime runtime;
};

MachineCode::MachineCode() : runtime (std::make_unique<Runtime>())
{
}

MachineCode::~MachineCode() = default;

} // namespace snex::jit
