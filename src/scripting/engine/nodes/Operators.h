#pragma once

#include <limits>
#include "scripting/engine/lang/TokenTypes.h"
#include "scripting/engine/nodes/Expression.h"

namespace orva::script
{

/** Two operands with an operator between them. */
class BinaryOperatorBase : public Expression
{
public:
    BinaryOperatorBase (const CodeLocation& l, ExpPtr a, ExpPtr b) : Expression (l), left (std::move (a)), right (std::move (b)) {}

    bool isSimple() const override      { return left.isSimple() && right.isSimple(); }

    const Operand left, right;

protected:
    /** Evaluates both operands, left first, and returns what `numbers` makes of two 64-bit integers or two doubles, the kinds that
        literals and calculations have, or else what `others` makes of the two values. */
    template <typename Numbers, typename Others>
    auto withOperands (Scope& scope, Numbers&& numbers, Others&& others) const
    {
        Value leftValue, rightValue;
        const auto& a = left.get (scope, leftValue);

        // The bits of a number are a copy, whatever the right operand does to the variable that they come from.
        const auto number = bitsOf (a);
        const auto& numberAsVar = reinterpret_cast<const juce::var&> (number);

        if (number.type == varTypes.int64)
        {
            const auto& b = right.get (scope, rightValue);

            if (isInt64 (b))    return numbers (number.int64, bitsOf (b).int64);
            if (isReal (b))     return numbers (static_cast<double> (number.int64), bitsOf (b).real);

            return others (numberAsVar, b);
        }

        if (number.type == varTypes.real)
        {
            const auto& b = right.get (scope, rightValue);

            if (isReal (b))     return numbers (number.real, bitsOf (b).real);
            if (isInt64 (b))    return numbers (number.real, static_cast<double> (bitsOf (b).int64));

            return others (numberAsVar, b);
        }

        const auto& kept = keep (a, leftValue);
        return others (kept, right.get (scope, rightValue));
    }

    /** The same without a difference for numbers. */
    template <typename Others>
    auto withValues (Scope& scope, Others&& others) const
    {
        Value leftValue, rightValue;
        const auto& a = keep (left.get (scope, leftValue), leftValue);
        return others (a, right.get (scope, rightValue));
    }

private:
    /** Copies the left value when the evaluation of the right operand might replace it. */
    const juce::var& keep (const juce::var& a, Value& leftValue) const
    {
        return right.isSimple() || &a == &leftValue.get() ? a : leftValue.copy (a);
    }
};

/** An operator whose result depends on the kinds of its operands. */
class BinaryOperator : public BinaryOperatorBase
{
public:
    using BinaryOperatorBase::BinaryOperatorBase;

protected:
    /** The result for any two values. */
    juce::var combine (const juce::var& a, const juce::var& b) const;

    // What combine asks, in this order. An operator fails on the kinds that it doesn't know.
    virtual juce::var getWithDoubles (double, double) const                             { throwTypeError ("Double"); }
    virtual juce::var getWithInts (juce::int64, juce::int64) const = 0;
    virtual juce::var getWithUndefinedArg() const                                       { return juce::var::undefined(); }
    virtual juce::var getWithArrayOrObject (const juce::var& a, const juce::var&) const { throwTypeError (isArray (a) ? "Array" : "Object"); }
    virtual juce::var getWithStrings (const juce::String&, const juce::String&) const   { throwTypeError ("String"); }

    virtual TokenType getOperation() const noexcept = 0;

private:
    [[noreturn]] void throwTypeError (const char* type) const;
};

//==============================================================================
/** Arithmetic. `Operation` stores its result for two integers or two doubles, and names its token. */
template <typename Operation>
class ArithmeticOperator : public BinaryOperator
{
public:
    using BinaryOperator::BinaryOperator;

    const juce::var& evaluate (Scope& scope, Value& newValue) override
    {
        return *withOperands (scope,
                              [&] (auto a, auto b)                              { return &Operation::apply (newValue, a, b); },
                              [&] (const juce::var& a, const juce::var& b)      { return &newValue.make ([&] { return combine (a, b); }); });
    }

protected:
    juce::var getWithInts (juce::int64 a, juce::int64 b) const override     { Value result; return Operation::apply (result, a, b); }
    juce::var getWithDoubles (double a, double b) const override            { Value result; return Operation::apply (result, a, b); }
    TokenType getOperation() const noexcept override                        { return Operation::token; }
};

/** Comparisons, which are mostly conditions. */
template <typename Operation>
class ComparisonOperator : public BinaryOperator
{
public:
    using BinaryOperator::BinaryOperator;

    bool isTrue (Scope& scope) override
    {
        return withOperands (scope,
                             [] (auto a, auto b)                                { return Operation::holds (a, b); },
                             [this] (const juce::var& a, const juce::var& b)    { return static_cast<bool> (combine (a, b)); });
    }

    const juce::var& evaluate (Scope& scope, Value& newValue) override
    {
        return *withOperands (scope,
                              [&] (auto a, auto b)                              { return &newValue.set (Operation::holds (a, b)); },
                              [&] (const juce::var& a, const juce::var& b)      { return &newValue.make ([&] { return combine (a, b); }); });
    }

protected:
    juce::var getWithInts (juce::int64 a, juce::int64 b) const override     { return Operation::holds (a, b); }
    juce::var getWithDoubles (double a, double b) const override            { return Operation::holds (a, b); }
    juce::var getWithStrings (const juce::String& a, const juce::String& b) const override  { return Operation::holds (a.compare (b), 0); }
    TokenType getOperation() const noexcept override                        { return Operation::token; }
};

//==============================================================================
namespace operations
{
    using Int = juce::int64;
    using Bits = std::uint64_t;     // integers wrap at 64 bits

    inline constexpr double infinity = std::numeric_limits<double>::infinity();

    struct Add
    {
        static constexpr TokenType token = TokenTypes::plus;
        static const juce::var& apply (Value& r, Int a, Int b) noexcept         { return r.set (static_cast<Int> (static_cast<Bits> (a) + static_cast<Bits> (b))); }
        static const juce::var& apply (Value& r, double a, double b) noexcept   { return r.set (a + b); }
    };

    struct Subtract
    {
        static constexpr TokenType token = TokenTypes::minus;
        static const juce::var& apply (Value& r, Int a, Int b) noexcept         { return r.set (static_cast<Int> (static_cast<Bits> (a) - static_cast<Bits> (b))); }
        static const juce::var& apply (Value& r, double a, double b) noexcept   { return r.set (a - b); }
    };

    struct Multiply
    {
        static constexpr TokenType token = TokenTypes::times;
        static const juce::var& apply (Value& r, Int a, Int b) noexcept         { return r.set (static_cast<Int> (static_cast<Bits> (a) * static_cast<Bits> (b))); }
        static const juce::var& apply (Value& r, double a, double b) noexcept   { return r.set (a * b); }
    };

    /** Always a double. */
    struct Divide
    {
        static constexpr TokenType token = TokenTypes::divide;
        static const juce::var& apply (Value& r, double a, double b) noexcept   { return r.set (b != 0.0 ? a / b : infinity); }
        static const juce::var& apply (Value& r, Int a, Int b) noexcept         { return apply (r, static_cast<double> (a), static_cast<double> (b)); }
    };

    /** Doubles are rounded first. */
    struct Modulo
    {
        static constexpr TokenType token = TokenTypes::modulo;
        static const juce::var& apply (Value& r, Int a, Int b) noexcept         { return b == 0 ? r.set (infinity) : r.set (b == -1 ? Int (0) : a % b); }
        static const juce::var& apply (Value& r, double a, double b) noexcept   { return apply (r, Int (juce::roundToInt (a)), Int (juce::roundToInt (b))); }
    };

    struct Less             { static constexpr TokenType token = TokenTypes::lessThan;              static bool holds (auto a, auto b) noexcept { return a < b; } };
    struct LessOrEqual      { static constexpr TokenType token = TokenTypes::lessThanOrEqual;       static bool holds (auto a, auto b) noexcept { return a <= b; } };
    struct Greater          { static constexpr TokenType token = TokenTypes::greaterThan;           static bool holds (auto a, auto b) noexcept { return a > b; } };
    struct GreaterOrEqual   { static constexpr TokenType token = TokenTypes::greaterThanOrEqual;    static bool holds (auto a, auto b) noexcept { return a >= b; } };
    struct Equal            { static constexpr TokenType token = TokenTypes::equals;                static bool holds (auto a, auto b) noexcept { return a == b; } };
    struct NotEqual         { static constexpr TokenType token = TokenTypes::notEquals;             static bool holds (auto a, auto b) noexcept { return a != b; } };
}

//==============================================================================
class AdditionOp : public ArithmeticOperator<operations::Add>
{
public:
    using ArithmeticOperator::ArithmeticOperator;

protected:
    juce::var getWithStrings (const juce::String& a, const juce::String& b) const override  { return a + b; }
    juce::var getWithArrayOrObject (const juce::var&, const juce::var&) const override;
};

class SubtractionOp : public ArithmeticOperator<operations::Subtract>
{
public:
    using ArithmeticOperator::ArithmeticOperator;

protected:
    juce::var getWithArrayOrObject (const juce::var&, const juce::var&) const override;
};

class MultiplyOp : public ArithmeticOperator<operations::Multiply>
{
public:
    using ArithmeticOperator::ArithmeticOperator;

protected:
    juce::var getWithArrayOrObject (const juce::var&, const juce::var&) const override;
};

using DivideOp = ArithmeticOperator<operations::Divide>;
using ModuloOp = ArithmeticOperator<operations::Modulo>;

//==============================================================================
using LessThanOp = ComparisonOperator<operations::Less>;
using LessThanOrEqualOp = ComparisonOperator<operations::LessOrEqual>;
using GreaterThanOp = ComparisonOperator<operations::Greater>;
using GreaterThanOrEqualOp = ComparisonOperator<operations::GreaterOrEqual>;

/** Equality compares arrays by their elements and objects by identity. */
template <typename Operation, bool resultWhenEqual>
class EqualityOperator : public ComparisonOperator<Operation>
{
public:
    using ComparisonOperator<Operation>::ComparisonOperator;

protected:
    juce::var getWithUndefinedArg() const override    { return resultWhenEqual; }
    juce::var getWithArrayOrObject (const juce::var& a, const juce::var& b) const override;
};

using EqualsOp = EqualityOperator<operations::Equal, true>;
using NotEqualsOp = EqualityOperator<operations::NotEqual, false>;

/** === and !== also want the same kind, with all integers as one kind. */
class TypeEqualsOp : public BinaryOperatorBase
{
public:
    TypeEqualsOp (const CodeLocation& l, ExpPtr a, ExpPtr b, bool negate = false)
        : BinaryOperatorBase (l, std::move (a), std::move (b)), negated (negate) {}

    bool isTrue (Scope&) override;
    const juce::var& evaluate (Scope& scope, Value& newValue) override     { return newValue.set (isTrue (scope)); }

private:
    const bool negated;
};

class TypeNotEqualsOp : public TypeEqualsOp
{
public:
    TypeNotEqualsOp (const CodeLocation& l, ExpPtr a, ExpPtr b) : TypeEqualsOp (l, std::move (a), std::move (b), true) {}
};

//==============================================================================
/** && and || give a bool, and leave the right operand alone when the left one decides. */
class LogicalAndOp : public BinaryOperatorBase
{
public:
    using BinaryOperatorBase::BinaryOperatorBase;

    bool isTrue (Scope& scope) override                                     { return left->isTrue (scope) && right->isTrue (scope); }
    const juce::var& evaluate (Scope& scope, Value& newValue) override      { return newValue.set (isTrue (scope)); }
};

class LogicalOrOp : public BinaryOperatorBase
{
public:
    using BinaryOperatorBase::BinaryOperatorBase;

    bool isTrue (Scope& scope) override                                     { return left->isTrue (scope) || right->isTrue (scope); }
    const juce::var& evaluate (Scope& scope, Value& newValue) override      { return newValue.set (isTrue (scope)); }
};

//==============================================================================
/** Bitwise operators and shifts know integers only. */
template <typename Operation>
class IntegerOperator : public BinaryOperator
{
public:
    using BinaryOperator::BinaryOperator;

    const juce::var& evaluate (Scope& scope, Value& newValue) override
    {
        return *withOperands (scope,
                              [&]<typename Number> (Number a, Number b)
                              {
                                  if constexpr (std::is_same_v<Number, juce::int64>)
                                      return &newValue.set (Operation::apply (a, b));
                                  else
                                      return &newValue.make ([&] { return getWithDoubles (a, b); });
                              },
                              [&] (const juce::var& a, const juce::var& b)      { return &newValue.make ([&] { return combine (a, b); }); });
    }

protected:
    juce::var getWithInts (juce::int64 a, juce::int64 b) const override     { return Operation::apply (a, b); }
    TokenType getOperation() const noexcept override                        { return Operation::token; }
};

namespace operations
{
    struct And              { static constexpr TokenType token = TokenTypes::bitwiseAnd;    static Int apply (Int a, Int b) noexcept { return a & b; } };
    struct Or               { static constexpr TokenType token = TokenTypes::bitwiseOr;     static Int apply (Int a, Int b) noexcept { return a | b; } };
    struct Xor              { static constexpr TokenType token = TokenTypes::bitwiseXor;    static Int apply (Int a, Int b) noexcept { return a ^ b; } };

    // Shifts take the low 32 bits, and 5 bits of the count.
    struct ShiftLeft        { static constexpr TokenType token = TokenTypes::leftShift;     static Int apply (Int a, Int b) noexcept { return static_cast<int> (static_cast<unsigned> (a) << (b & 31)); } };
    struct ShiftRight       { static constexpr TokenType token = TokenTypes::rightShift;    static Int apply (Int a, Int b) noexcept { return static_cast<int> (a) >> (b & 31); } };

    struct ShiftRightUnsigned
    {
        static constexpr TokenType token = TokenTypes::rightShiftUnsigned;
        static Int apply (Int a, Int b) noexcept    { return static_cast<int> (static_cast<unsigned> (a) >> (b & 31)); }
    };
}

using BitwiseAndOp = IntegerOperator<operations::And>;
using BitwiseOrOp = IntegerOperator<operations::Or>;
using BitwiseXorOp = IntegerOperator<operations::Xor>;
using RightShiftUnsignedOp = IntegerOperator<operations::ShiftRightUnsigned>;

/** Shifts also fill and copy buffers, and feed them through DSP objects. */
class LeftShiftOp : public IntegerOperator<operations::ShiftLeft>
{
public:
    using IntegerOperator::IntegerOperator;

protected:
    juce::var getWithArrayOrObject (const juce::var&, const juce::var&) const override;
};

class RightShiftOp : public IntegerOperator<operations::ShiftRight>
{
public:
    using IntegerOperator::IntegerOperator;

protected:
    juce::var getWithArrayOrObject (const juce::var&, const juce::var&) const override;
};

//==============================================================================
/** isDefined (expression): true for everything but undefined and void. */
class IsDefinedTest : public Expression
{
public:
    IsDefinedTest (const CodeLocation& l, ExpPtr t) : Expression (l), tested (std::move (t)) {}

    const juce::var& evaluate (Scope& scope, Value& newValue) override
    {
        Value value;
        const auto* type = bitsOf (tested.get (scope, value)).type;
        return newValue.set (type != varTypes.none && type != varTypes.undefined);
    }

private:
    const Operand tested;
};

} // namespace orva::script
