/*
 * Defines two simple nodes of the syntax tree: a constant whose value is known without running any
 * code, and a placeholder that does nothing.
 */
#pragma once

#include "snex/nodes/Statement.h"

namespace snex::jit::Operations
{

/** A number. */
class Immediate final : public Expression
{
public:
    Immediate (const CodeLocation& l, const TypedValue& v) : Expression (l), value (v) {}

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return { value.getType(), true }; }
    Statement::Ptr clone() const override                           { return new Immediate (location, value); }
    juce::Identifier getStatementId() const override                { return "Immediate"; }
    juce::ValueTree toValueTree() const override;
    bool isConstExpr() const override                               { return true; }
    // Goes together with isConstExpr(): whoever gets true there can read the number here without
    // evaluating the node.
    TypedValue getConstExprValue() const override                   { return value; }

    // Can't be changed after construction, so another number needs a new node in place of this
    // one.
    const TypedValue value;
};

/** Nothing. Optimisations leave it behind. */
class Noop final : public Expression
{
public:
    using Expression::Expression;

    void accept (NodeVisitor&) override;
    Statement::Ptr clone() const override                           { return new Noop (location); }
    juce::Identifier getStatementId() const override                { return "Noop"; }
};

} // namespace snex::jit::Operations
