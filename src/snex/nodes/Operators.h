#pragma once

#include "snex/nodes/Statement.h"

namespace snex::jit::Operations
{

/** Base of the operators with a left and a right side. */
class TwoSidedOperator : public Expression
{
public:
    TwoSidedOperator (const CodeLocation&, Expression::Ptr left, Expression::Ptr right, Token op);

    Expression& getLeft() const noexcept                            { return *getExpression (0); }
    Expression& getRight() const noexcept                           { return *getExpression (1); }

    juce::ValueTree toValueTree() const override;

    Token op;
};

/** Arithmetic, and the logical operators, which skip their right side when the left one has decided: "&&" when it is 0, "||" when
    it is 1. Their value is the bitwise one of both sides. Afterwards both children have the type of the node. */
class BinaryOp final : public TwoSidedOperator
{
public:
    using TwoSidedOperator::TwoSidedOperator;

    bool isLogical() const noexcept                                 { return op == Token::logicalAnd || op == Token::logicalOr; }

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return getLeft().getType().withFlags (false, false); }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "BinaryOp"; }

private:
    void work (BaseCompiler&, BaseScope&) override;
};

/** 1 or 0. Both children have the left one's type. What isn't a number counts as equal and as less. */
class Compare final : public TwoSidedOperator
{
public:
    using TwoSidedOperator::TwoSidedOperator;

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return Types::Integer; }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "Comparison"; }

private:
    void work (BaseCompiler&, BaseScope&) override;
};

/** Flips the lowest bit of an int. */
class LogicalNot final : public Expression
{
public:
    LogicalNot (const CodeLocation&, Expression::Ptr operand);

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return Types::Integer; }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "LogicalNot"; }

private:
    void work (BaseCompiler&, BaseScope&) override;
};

/** Children: the condition, an int; the value if it is not 0; the value otherwise. */
class TernaryOp final : public Expression
{
public:
    TernaryOp (const CodeLocation&, Expression::Ptr condition, Expression::Ptr trueValue, Expression::Ptr falseValue);

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return branchType; }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "TernaryOp"; }

private:
    void work (BaseCompiler&, BaseScope&) override;

    TypeDescriptor branchType;
};

/** Another scalar type: of a number, or of an object whose type has a function for it. */
class Cast final : public Expression
{
public:
    Cast (const CodeLocation&, Expression::Ptr source, Types::TypeId target);

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return targetType; }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "Cast"; }
    juce::ValueTree toValueTree() const override;

    const Types::TypeId targetType;

    /** The cast of the object's type, or an empty function for numbers. */
    FunctionEntry complexCast;

private:
    void work (BaseCompiler&, BaseScope&) override;
    void findComplexCast();
};

class Negation final : public Expression
{
public:
    Negation (const CodeLocation&, Expression::Ptr operand);

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return getExpression (0)->getType().withFlags (false, false); }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "Negation"; }

private:
    void work (BaseCompiler&, BaseScope&) override;
};

/** Adds 1 to an int variable, member or element, or takes it away. */
class Increment final : public Expression
{
public:
    Increment (const CodeLocation&, Expression::Ptr operand, bool isDecrement, bool isPre);

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return getExpression (0)->getType().withFlags (false, false); }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "Increment"; }
    juce::ValueTree toValueTree() const override;

    const bool isDecrement;
    const bool isPre;               /**< the value is the new one */

private:
    void work (BaseCompiler&, BaseScope&) override;
};

} // namespace snex::jit::Operations
