#pragma once

#include "snex/nodes/Statement.h"

namespace snex::jit::Operations
{

class InlinedArgument;

/** A name used as a value.

    In the pass `bindNames` it finds its variable, or an Immediate takes its place, or an InlinedParameter. The name of a built-in
    object and that of a member behind a dot have no variable: the nodes above them know what they mean. */
class VariableReference final : public Expression,
                                public SymbolStatement
{
public:
    VariableReference (const CodeLocation& l, const SymbolRecord& s, bool definesVariable = false)
        : Expression (l), symbol (s), isLocalDefinition (definesVariable)
    {
    }

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return symbol.type; }
    Statement::Ptr clone() const override                           { return new VariableReference (location, symbol, isLocalDefinition); }
    juce::Identifier getStatementId() const override                { return "VariableReference"; }
    juce::ValueTree toValueTree() const override;
    SymbolRecord getSymbol() const override                         { return symbol; }
    bool isPlace() const override                                   { return variable != nullptr; }

    /** The parent's operation on the variable: `assign`, the operator of a compound assignment, `plus` or `minus` for an
        increment, and `eof` when it only reads. */
    Token getWriteAccessType() const noexcept;

    SymbolRecord symbol;
    const bool isLocalDefinition;
    Variable::Ptr variable;

private:
    void work (BaseCompiler&, BaseScope&) override;
    void bind (BaseCompiler&, BaseScope&);
};

/** Binds an argument of an inlined call to the parameter. These come first in an InlinedFunction block, the last argument before
    the others and the object of a member function, whose index is -1, behind them. Their expressions are evaluated in the order
    of the call: the object, then argument 0.

    A value parameter has a variable of its own that begins with the argument; of a constant, only if it is written. A reference
    is the argument's own variable or place. */
class InlinedArgument final : public Expression,
                              public SymbolStatement
{
public:
    InlinedArgument (const CodeLocation&, int argumentIndex, const SymbolRecord& parameter, Expression::Ptr argument);

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return getExpression (0)->getType(); }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "InlinedArgument"; }
    juce::ValueTree toValueTree() const override;
    bool isConstExpr() const override                               { return getExpression (0)->isConstExpr(); }
    TypedValue getConstExprValue() const override                   { return getExpression (0)->getConstExprValue(); }
    SymbolRecord getSymbol() const override                         { return symbol; }

    const int argumentIndex;
    const SymbolRecord symbol;

    /** Set since the pass `bindNames`. */
    Variable::Ptr variable;

    /** The function's body changes the parameter, so it is no constant. */
    bool isWritten = false;

private:
    void work (BaseCompiler&, BaseScope&) override;
};

/** A parameter within an inlined function. */
class InlinedParameter final : public Expression,
                               public SymbolStatement
{
public:
    InlinedParameter (const CodeLocation& l, InlinedArgument& a) : Expression (l), argument (&a) {}

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override;
    Statement::Ptr clone() const override                           { return new VariableReference (location, argument->symbol); }
    juce::Identifier getStatementId() const override                { return "InlinedParameter"; }
    juce::ValueTree toValueTree() const override;
    bool isConstExpr() const override                               { return argument->isConstExpr() && ! argument->isWritten; }
    TypedValue getConstExprValue() const override                   { return isConstExpr() ? argument->getConstExprValue() : TypedValue(); }
    SymbolRecord getSymbol() const override                         { return argument->symbol; }
    bool isPlace() const override                                   { return ! isConstExpr(); }

    const juce::ReferenceCountedObjectPtr<InlinedArgument> argument;
};

} // namespace snex::jit::Operations
