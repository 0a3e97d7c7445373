#include "snex/codegen/AsmRuntime.h"

// The library's own file with these functions isn't position independent, so the plug-in couldn't be linked. As long as they are
// defined here, beside what every compile needs, the linker never takes that file.
ASMJIT_BEGIN_NAMESPACE
namespace DebugUtils
{

const char* errorAsString (Error error) noexcept
{
    static constexpr const char* texts[] =
    {
        "Ok", "Out of memory", "Invalid argument", "Invalid state", "Invalid architecture", "Not initialized", "Already initialized",
        "Feature not enabled", "Too many handles", "Too large", "No code generated", "Invalid directive", "Invalid label", "Too many labels",
        "Label already bound", "Label already defined", "Label name too long", "Invalid label name", "Invalid parent label",
        "Invalid section", "Too many sections", "Invalid section name", "Too many relocations", "Invalid relocation entry",
        "Relocation offset out of range", "Invalid assignment", "Invalid instruction", "Invalid register type", "Invalid register group",
        "Invalid physical register id", "Invalid virtual register id"
    };

    return error < std::size (texts) ? texts[error] : "Invalid operands or too many of them";
}

void debugOutput (const char*) noexcept
{
}

void assertionFailed (const char*, int, const char*) noexcept
{
    std::abort();
}

} // namespace DebugUtils
ASMJIT_END_NAMESPACE

namespace snex::jit
{

MachineCode::MachineCode() : runtime (std::make_unique<Runtime>())
{
}

MachineCode::~MachineCode() = default;

const char* MachineCode::keep (juce::HeapBlock<char> block)
{
    return constants.emplace_back (std::move (block)).get();
}

} // namespace snex::jit
