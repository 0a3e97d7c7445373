#include "snex/optimise/OptimizationPassFactory.h"

#include "snex/optimise/BinaryOpOptimizer.h"
#include "snex/optimise/ConstExprEvaluator.h"
#include "snex/optimise/DeadcodeEliminator.h"
#include "snex/optimise/FunctionInliner.h"

namespace snex::jit
{

std::unique_ptr<BaseCompiler::OptimizationPassBase> OptimizationPassFactory::createPass (const juce::Identifier& id)
{
    static const juce::Identifier inlining ("Inlining"), deadCode ("DeadCodeElimination"), binaryOp ("BinaryOpOptimisation"), constants ("ConstantFolding");

    if (id == inlining)     return std::make_unique<FunctionInliner>();
    if (id == deadCode)     return std::make_unique<DeadcodeEliminator>();
    if (id == binaryOp)     return std::make_unique<BinaryOpOptimizer>();
    if (id == constants)    return std::make_unique<ConstExprEvaluator>();

    return nullptr;
}

} // namespace snex::jit
