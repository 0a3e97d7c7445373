#pragma once

#include "snex/nodes/NodeVisitor.h"

namespace snex::jit
{

/** Works out what is known before the program runs. */
class ConstExprEvaluator final : public BaseCompiler::OptimizationPassBase
{
public:
    juce::Identifier getName() const override       { return "ConstantFolding"; }
    bool needsChildrenFirst() const override        { return true; }
    bool processStatementInternal (BaseCompiler&, BaseScope&, Operations::Statement&) override;

    /** The result of an operator between two constants, which has the left one's type, or void when it is better left to the program. */
    static TypedValue evalBinaryOp (const TypedValue& left, const TypedValue& right, Token op);

    /** The result of a function of Math for constants, or void. */
    static TypedValue evalConstMathFunction (Operations::FunctionCall&);

private:
    static void warnAboutConstant (BaseCompiler&, BaseScope&, Operations::Assignment&);
    static Operations::Statement::Ptr foldBranches (BaseCompiler&, Operations::Statement&);
    static Operations::Statement::Ptr foldOperator (BaseCompiler&, const Operations::TwoSidedOperator&);
    static Operations::Statement::Ptr foldLogicalOp (Operations::BinaryOp&);
};

} // namespace snex::jit
