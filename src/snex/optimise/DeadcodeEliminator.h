#pragma once

#include "snex/runtime/BaseCompiler.h"

namespace snex::jit
{

/** Removes variables that nobody reads, and constants that are nobody's value. */
class DeadcodeEliminator final : public BaseCompiler::OptimizationPassBase
{
public:
    juce::Identifier getName() const override       { return "DeadCodeElimination"; }
    bool processStatementInternal (BaseCompiler&, BaseScope&, Operations::Statement&) override;
};

} // namespace snex::jit
