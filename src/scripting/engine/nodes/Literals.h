#pragma once

#include "scripting/engine/nodes/Expression.h"

namespace orva::script
{

/** A value that the parser fixes. Objects in it are the same at every evaluation. */
class LiteralValue final : public Expression
{
public:
    LiteralValue (const CodeLocation& l, const juce::var& v) : Expression (l), value (v) {}

    const juce::var& evaluate (Scope&, Value&) override     { return value; }
    Place getPlace() const override                         { return Place (value); }
    bool isSimple() const override                          { return true; }

    const juce::var value;
};

/** A constant of an API class, as it was when the script was parsed. */
using ApiConstant = LiteralValue;

/** [a, b, c]: a new array each time. */
class ArrayDeclaration final : public Expression
{
public:
    using Expression::Expression;

    const juce::var& evaluate (Scope&, Value& newValue) override;

    std::vector<Operand> values;
};

/** { name: value }: a new object each time. */
class ObjectDeclaration final : public Expression
{
public:
    using Expression::Expression;

    const juce::var& evaluate (Scope&, Value& newValue) override;

    std::vector<std::pair<juce::Identifier, Operand>> members;
};

} // namespace orva::script
