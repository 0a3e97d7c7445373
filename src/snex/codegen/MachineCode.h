#pragma once

#include <memory>

namespace snex::jit
{

/** The executable memory of a compiled class. */
class MachineCode
{
public:
    MachineCode();
    ~MachineCode();

    struct Runtime;
    const std::unique_ptr<Runtime> runtime;
};

} // namespace snex::jit
