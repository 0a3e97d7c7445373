#include "snex/nodes/Statement.h"
#include "snex/optimise/OptimizationPassFactory.h"

namespace snex::jit
{

void BaseCompiler::addOptimizationPass (std::unique_ptr<OptimizationPassBase> pass)
{
    inlining = inlining || pass->getName() == juce::Identifier ("Inlining");
    passes.push_back (std::move (pass));
}

void BaseCompiler::runOptimizationLoop (BaseScope& scope, Operations::Statement& statement, bool useCompilerPasses)
{
    std::vector<std::unique_ptr<OptimizationPassBase>> ownPasses;

    if (! useCompilerPasses)
        for (const auto* const id : { "BinaryOpOptimisation", "ConstantFolding" })
            if (auto pass = OptimizationPassFactory::createPass (id))
                ownPasses.push_back (std::move (pass));

    // The statement may be replaced, and its successor is looked at as well.
    auto* const parent = statement.getParent();
    const auto index = parent->indexOf (statement);
    const auto& usedPasses = useCompilerPasses ? passes : ownPasses;

    for (numRewrites = 0;;)
    {
        for (const auto& pass : usedPasses)
        {
            currentOptimization = pass.get();
            parent->getChild (index)->process (*this, scope);
        }

        currentOptimization = nullptr;

        if (std::exchange (numRewrites, 0) == 0)
            break;

        if (useCompilerPasses)
            logMessage (PassMessage, "Repeat optimizations");
    }
}

void BaseCompiler::optimise (BaseScope& scope, Operations::Statement& statement)
{
    if (currentOptimization != nullptr && currentOptimization->processStatementInternal (*this, scope, statement))
        ++numRewrites;
}

} // namespace snex::jit
