#pragma once

#include "scripting/engine/nodes/Statement.h"

namespace orva::script
{

/** A node with a value. This one is undefined. */
class Expression : public Statement
{
public:
    using Statement::Statement;

    /** The value, where it is stored or else in `newValue`, which must be new. The reference holds until other code of the
        script runs: whoever evaluates further nodes first keeps a copy. */
    virtual const juce::var& evaluate (Scope&, Value& newValue)     { return newValue.setUndefined(); }

    /** The value as a condition. */
    virtual bool isTrue (Scope& scope)
    {
        Value value;
        return static_cast<bool> (evaluate (scope, value));
    }

    virtual void assign (Scope&, const juce::var&)                  { location.throwError ("Cannot assign to this expression!"); }

    StatementResult perform (Scope& scope, juce::var*) override
    {
        Value unused;
        evaluate (scope, unused);
        return StatementResult::normal;
    }

    juce::var getResult (Scope& scope)
    {
        Value value;
        return evaluate (scope, value);
    }

    //==============================================================================
    /** Where the value can be read without a call; empty when it has to be evaluated. */
    virtual Place getPlace() const              { return {}; }

    /** The same for a value that may also be written there. */
    virtual Place getAssignablePlace() const    { return {}; }

    /** True when the evaluation runs no other code of the script and changes nothing. */
    virtual bool isSimple() const               { return false; }
};

using ExpPtr = std::unique_ptr<Expression>;

/** An expression that a node owns and evaluates. What has a place is read there, without a virtual call. */
class Operand
{
public:
    Operand (ExpPtr e) : expression (std::move (e)), place (expression->getPlace()), simple (expression->isSimple()) {}

    /** As Expression::evaluate. */
    const juce::var& get (Scope& scope, Value& newValue) const
    {
        const auto& placed = place.in (scope.origins);
        return isPresent (placed) ? placed : expression->evaluate (scope, newValue);
    }

    Expression* operator->() const noexcept     { return expression.get(); }
    Expression& operator*() const noexcept      { return *expression; }
    bool isSimple() const noexcept              { return simple; }

private:
    ExpPtr expression;
    Place place;
    bool simple;
};

} // namespace orva::script
