#include "snex/optimise/OptimizationPassFactory.h"

#include "snex/optimise/FunctionInliner.h"

namespace snex::jit
{

std::unique_ptr<BaseCompiler::OptimizationPassBase> OptimizationPassFactory::createPass (const juce::Identifier& id)
{
    if (id == juce::Identifier ("Inlining"))
        return std::make_unique<FunctionInliner>();

    return nullptr;
}

} // namespace snex::jit
