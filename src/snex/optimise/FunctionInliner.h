#pragma once

#include "snex/runtime/BaseCompiler.h"

namespace snex::jit
{

/** Puts what follows an "if" that leaves the function into its "else".

    The id of this pass also lets calls be replaced by the functions' bodies, which is the work of Operations::FunctionCall. */
class FunctionInliner final : public BaseCompiler::OptimizationPassBase
{
public:
    juce::Identifier getName() const override       { return "Inlining"; }
    bool processStatementInternal (BaseCompiler&, BaseScope&, Operations::Statement&) override;
};

} // namespace snex::jit
