#pragma once

#include "scripting/engine/nodes/Expression.h"

namespace orva::script
{

/** readLock or writeLock on a register or on a constant that holds an API object. It takes effect for the whole block in which
    it stands. */
class LockStatement : public Statement
{
public:
    LockStatement (const CodeLocation& l, ExpPtr t, bool read) : Statement (l), target (std::move (t)), isReadLock (read) {}

    /** The lock to take; throws when the target has none. */
    juce::ReadWriteLock& findLock() const;

    const ExpPtr target;
    const bool isReadLock;
};

/** Statements that run one after the other, under the locks that are written among them. */
class BlockStatement : public Statement
{
public:
    using Statement::Statement;

    StatementResult perform (Scope& scope, juce::var* returnedValue) override
    {
        return locks.empty() ? performStatements (scope, returnedValue) : performLocked (scope, returnedValue);
    }

    std::vector<StatementPtr> statements;
    std::vector<std::unique_ptr<LockStatement>> locks;

private:
    StatementResult performStatements (Scope& scope, juce::var* returnedValue)
    {
        for (auto& statement : statements)
            if (const auto result = statement->perform (scope, returnedValue); result != StatementResult::normal)
                return result;

        return StatementResult::normal;
    }

    StatementResult performLocked (Scope&, juce::var* returnedValue);
};

} // namespace orva::script
