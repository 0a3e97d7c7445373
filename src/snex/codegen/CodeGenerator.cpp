#include "snex/codegen/CodeGenerator.h"

namespace snex::jit
{

juce::String generateCode (Operations::Function& function, BaseCompiler&)
{
    juce::ignoreUnused (function);
    return {};
}

} // namespace snex::jit
