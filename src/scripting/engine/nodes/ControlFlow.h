#pragma once

#include "scripting/engine/nodes/BlockStatement.h"
#include "scripting/engine/nodes/Operators.h"
#include "scripting/engine/nodes/References.h"

namespace orva::script
{

class IfStatement : public Statement
{
public:
    IfStatement (const CodeLocation& l, ExpPtr c, StatementPtr yes, StatementPtr no)
        : Statement (l), condition (std::move (c)), trueBranch (std::move (yes)), falseBranch (std::move (no)) {}

    StatementResult perform (Scope& scope, juce::var* returnedValue) override
    {
        return (condition->isTrue (scope) ? trueBranch : falseBranch)->perform (scope, returnedValue);
    }

private:
    const ExpPtr condition;
    const StatementPtr trueBranch, falseBranch;
};

class SelfAssignment;

/** for, while and do. Parts that a loop doesn't have are empty statements. */
class LoopStatement : public Statement
{
public:
    using Statement::Statement;

    StatementResult perform (Scope&, juce::var* returnedValue) override;

    StatementPtr initialiser, iterator, body;
    ExpPtr condition;
    bool isDoLoop = false;

    // Most loops count up to a limit. These are the iterator and the condition once more, to be called directly.
    const SelfAssignment* counter = nullptr;
    LessThanOp* limit = nullptr;

    /** What a loop outside of functions counts with. */
    UnqualifiedName* counterOfScript = nullptr;

    /** The loop variable inside the body of a for-in loop. */
    class IteratorName;
};

/** for (name in iterable): runs once for each element of an array, sample of a buffer or property of an object. */
class ForInStatement : public Statement
{
public:
    ForInStatement (const CodeLocation& l, const juce::Identifier& name, ExpPtr i)
        : Statement (l), iterator (name), iterable (std::move (i)) {}

    StatementResult perform (Scope&, juce::var* returnedValue) override;

    const juce::Identifier iterator;
    StatementPtr body;

private:
    const ExpPtr iterable;
};

/** A run of a for-in loop. It lives on the stack of the thread that runs it. */
struct ForInRun
{
    const juce::Identifier& iterator;
    juce::var object;
    int index = 0;
    ForInRun* outer = nullptr;
};

class LoopStatement::IteratorName : public Expression
{
public:
    IteratorName (const CodeLocation& l, const juce::Identifier& n) : Expression (l), name (n) {}

    const juce::var& evaluate (Scope&, Value& newValue) override;
    void assign (Scope&, const juce::var&) override;

    bool isElementOf (const Scope&, const juce::var& array) const noexcept;

private:
    ForInRun* findRun (const Scope&) const noexcept;

    const juce::Identifier name;
};

//==============================================================================
class BreakStatement : public Statement
{
public:
    using Statement::Statement;
    StatementResult perform (Scope&, juce::var*) override    { return StatementResult::breakRequested; }
};

class ContinueStatement : public Statement
{
public:
    using Statement::Statement;
    StatementResult perform (Scope&, juce::var*) override    { return StatementResult::continueRequested; }
};

class ReturnStatement : public Statement
{
public:
    ReturnStatement (const CodeLocation& l, ExpPtr v) : Statement (l), returnValue (std::move (v)) {}

    StatementResult perform (Scope&, juce::var* returnedValue) override;

private:
    const Operand returnValue;
};

//==============================================================================
/** The labels of a case with the statements after them. */
class CaseStatement : public Statement
{
public:
    using Statement::Statement;
    ~CaseStatement() override;

    /** Labels are evaluated when the switch first gets here, and stay as they are then. */
    bool matches (Scope&, const juce::var& value);

    std::vector<ExpPtr> conditions;
    std::unique_ptr<BlockStatement> body;
    bool isDefault = false;

private:
    const std::vector<juce::var>& getValues (Scope&);

    std::atomic<const std::vector<juce::var>*> values { nullptr };
};

/** No case runs on into the next one, but one that ends without break is followed by the default. */
class SwitchStatement : public Statement
{
public:
    using Statement::Statement;

    StatementResult perform (Scope&, juce::var* returnedValue) override;

    ExpPtr condition;
    std::vector<std::unique_ptr<CaseStatement>> cases;
    std::unique_ptr<CaseStatement> defaultCase;
};

} // namespace orva::script
