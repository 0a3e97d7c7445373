#pragma once

#include "snex/nodes/Blocks.h"

namespace snex::jit::Operations
{

/** Leaves the function, or the block of an inlined one. The child, if there is one, has the function's return type. */
class ReturnStatement final : public Expression
{
public:
    ReturnStatement (const CodeLocation&, Expression::Ptr value = nullptr);

    /** The function that it leaves: a SyntaxTree, or a StatementBlock in which one was inlined. */
    ScopeStatementBase* findFunction();

    /** The inlined function that it leaves, or null. */
    StatementBlock* findInlinedFunction()                           { return dynamic_cast<StatementBlock*> (findFunction()); }

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override;
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override;
    juce::ValueTree toValueTree() const override;
    bool isConstExpr() const override                               { return getNumChildren() == 0 || getChild (0)->isConstExpr(); }
    TypedValue getConstExprValue() const override                   { return getNumChildren() == 0 ? TypedValue (nullptr, 0) : getExpression (0)->getConstExprValue(); }

private:
    void work (BaseCompiler&, BaseScope&) override;
};

/** Children: the condition, an int; the branch if it is not 0; the other branch, if there is one. */
class IfStatement final : public Statement
{
public:
    IfStatement (const CodeLocation&, Expression::Ptr condition, Ptr trueBranch, Ptr falseBranch);

    Expression& getCondition() const noexcept                       { return *getExpression (0); }
    Statement& getTrueBranch() const noexcept                       { return *getChild (1); }
    Statement* getFalseBranch() const noexcept                      { return getChild (2); }

    void accept (NodeVisitor&) override;
    Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "IfStatement"; }

private:
    void work (BaseCompiler&, BaseScope&) override;
};

/** Goes through all elements of a span, a dyn or a block. Children: the container, then the body, whose scope has the iterator.

    Of scalars and float4, the iterator is a copy that is written back after the body, also after "continue", but not when
    "break" or "return" leaves the loop. Of other objects it is the element itself. */
class Loop final : public Expression
{
public:
    enum class LoopKind { Undefined, Span, Dyn, Block };

    Loop (const CodeLocation&, const SymbolRecord& iterator, Expression::Ptr container, juce::ReferenceCountedObjectPtr<StatementBlock> body);

    Expression& getContainer() const noexcept                       { return *getExpression (0); }
    StatementBlock& getBody() const noexcept                        { return static_cast<StatementBlock&> (*getChild (1)); }

    void accept (NodeVisitor&) override;
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "Loop"; }
    juce::ValueTree toValueTree() const override;

    SymbolRecord iterator;
    const bool isReference;         /**< "auto& s", which makes no difference but to C++ */
    Variable::Ptr variable;         /**< the iterator's. Set since the pass `bindNames` */
    LoopKind kind = LoopKind::Undefined;

    /** Whether the body, as it was written, may give the iterator another value. Otherwise nothing is written back. */
    bool changesElements = false;

    /** False when the body begins by overwriting the iterator, on every path. */
    bool loadIterator = true;

    /** Sets `changesElements`. Optimisations must not have a say in it, so ask while the loop is new. */
    void findChanges();

private:
    void processChildren (BaseCompiler&, BaseScope&) override;
    void work (BaseCompiler&, BaseScope&) override;
    void setIteratorType();
    bool needsElement();
    bool findLostChange (Statement&, bool hasChanged, CppText&) const;
};

/** "break" or "continue" */
class ControlFlowStatement final : public Expression
{
public:
    ControlFlowStatement (const CodeLocation& l, bool b) : Expression (l), isBreak (b) {}

    void accept (NodeVisitor&) override;
    Statement::Ptr clone() const override                           { return new ControlFlowStatement (location, isBreak); }
    juce::Identifier getStatementId() const override                { return isBreak ? "break" : "continue"; }

    const bool isBreak;

    /** Set since the pass `checkTypes`. */
    Loop* parentLoop = nullptr;

private:
    void work (BaseCompiler&, BaseScope&) override;
};

/** Whether the code behind a statement is never reached, since all ways through it leave the function. */
bool alwaysReturns (const Statement&);

} // namespace snex::jit::Operations
