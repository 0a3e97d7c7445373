#pragma once

#include <memory>
#include <vector>
#include <juce_core/juce_core.h>

namespace snex::jit
{

/** The executable memory of a compiled class, and constants that its code reads. */
class MachineCode
{
public:
    MachineCode();
    ~MachineCode();

    /** Keeps a block of constants as long as the code. */
    const char* keep (juce::HeapBlock<char>);

    /** asmjit's. */
    struct Runtime;
    const std::unique_ptr<Runtime> runtime;

private:
    std::vector<juce::HeapBlock<char>> constants;
};

} // namespace snex::jit
