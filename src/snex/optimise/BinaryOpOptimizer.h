#pragma once

#include "snex/nodes/NodeVisitor.h"

namespace snex::jit
{

/** Adds and multiplies rather than subtracting and dividing constants, which come second, and writes "x += y" for "x = x + y". */
class BinaryOpOptimizer final : public BaseCompiler::OptimizationPassBase
{
public:
    juce::Identifier getName() const override       { return "BinaryOpOptimisation"; }
    bool processStatementInternal (BaseCompiler&, BaseScope&, Operations::Statement&) override;

private:
    static bool replaceMinusAndDivision (BaseCompiler&, Operations::Statement& owner, int operandIndex, Token& op);
    static bool reorderOperands (BaseCompiler&, Operations::BinaryOp&);
    static bool makeSelfAssignment (BaseCompiler&, Operations::Assignment&);
};

} // namespace snex::jit
