#pragma once

#include <limits>
#include "base/debug/ScriptComplaint.h"
#include "scripting/engine/lang/TokenTypes.h"
#include "scripting/engine/nodes/BufferArithmetic.h"
#include "scripting/engine/nodes/Expression.h"
#include "scripting/engine/run/ObjectKind.h"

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
    /** Evaluates both operands, left first, and returns what the function makes of the two values. */
    template <typename Function>
    auto withValues (Scope& scope, Function&& function) const
    {
        Value leftValue, rightValue;
        const auto& a = left.get (scope, leftValue);

        // The left value is copied when the evaluation of the right operand might replace it.
        const auto& kept = right.isSimple() || &a == &leftValue.get() ? a : leftValue.copy (a);
        return function (kept, right.get (scope, rightValue));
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

    // Called by combine, in this order. An operator fails on the kinds that it doesn't know.
    virtual juce::var getWithDoubles (double, double) const                             { throwTypeError ("Double"); }
    virtual juce::var getWithInts (juce::int64, juce::int64) const = 0;
    virtual juce::var getWithUndefinedArg() const                                       { return juce::var::undefined(); }
    virtual juce::var getWithArrayOrObject (const juce::var& a, const juce::var&) const { throwTypeError (isArray (a) ? "Array" : "Object"); }
    virtual juce::var getWithStrings (const juce::String&, const juce::String&) const   { throwTypeError ("String"); }

    virtual TokenType getOperation() const noexcept = 0;

    //==============================================================================
    /** Literals and results of calculations are 64-bit integers or doubles, for which operators have a short way.

        Hands both operands as numbers of one kind to `numbers`. When one of them is no number, `combine` has the result: it is
        left in `scratch` and handed to `others`. */
    template <typename Numbers, typename Others>
    [[gnu::always_inline]] auto withNumbers (Scope& scope, Value& scratch, Numbers&& numbers, Others&& others) const
    {
        const auto a = left.calculate (scope, scratch);

        if (! a.isNumber())
            return others (combineOthers (scope, a.getReference(), scratch));

        const auto b = right.calculate (scope, scratch);

        if (a.isReal() && b.isReal())           return numbers (a.getReal(), b.getReal());
        if (a.isInteger() && b.isInteger())     return numbers (a.getInteger(), b.getInteger());
        if (b.isNumber())                       return numbers (a.toReal(), b.toReal());

        return others (combineNumber (a.getBits(), b.getReference(), scratch));
    }

    [[noreturn]] void throwTypeError (const char* type) const;

private:
    const juce::var& combineNumber (const VarBits& number, const juce::var& b, Value& result) const;
    const juce::var& combineOthers (Scope&, const juce::var& a, Value& result) const;
};

//==============================================================================
/** Arithmetic. `Operation` has the result for two integers or two doubles, and names its token. */
template <typename Operation>
class ArithmeticOperator : public BinaryOperator
{
public:
    using BinaryOperator::BinaryOperator;
    using OperationType = Operation;

    Result calculate (Scope& scope, Value& newValue) override
    {
        return withNumbers (scope, newValue,
                            [] (auto a, auto b)                 { return Operation::apply (a, b); },
                            [] (const juce::var& result)        { return Result (result); });
    }

    const juce::var& evaluate (Scope& scope, Value& newValue) final
    {
        const auto result = calculate (scope, newValue);
        return result.isNumber() ? newValue.set (result.getBits()) : result.getReference();
    }

protected:
    juce::var getWithInts (juce::int64 a, juce::int64 b) const override     { return toVar (Operation::apply (a, b)); }
    juce::var getWithDoubles (double a, double b) const override            { return toVar (Operation::apply (a, b)); }
    TokenType getOperation() const noexcept override                        { return Operation::token; }

private:
    static juce::var toVar (Result result)      { return result.isInteger() ? juce::var (result.getInteger()) : juce::var (result.getReal()); }
};

/** An arithmetic operator between two variables or literals: it reads them in place, without any call. */
template <typename Operator>
class LeafOperator final : public Operator
{
public:
    using Operator::Operator;
    using Operation = typename Operator::OperationType;

    Result calculate (Scope& scope, Value& newValue) override
    {
        const auto& a = this->left.getPlaced (scope);
        const auto& b = this->right.getPlaced (scope);

        if (isReal (a))
        {
            if (isReal (b))     return Operation::apply (bitsOf (a).real, bitsOf (b).real);
            if (isInt64 (b))    return Operation::apply (bitsOf (a).real, static_cast<double> (bitsOf (b).int64));
        }
        else if (isInt64 (a))
        {
            if (isInt64 (b))    return Operation::apply (bitsOf (a).int64, bitsOf (b).int64);
            if (isReal (b))     return Operation::apply (static_cast<double> (bitsOf (a).int64), bitsOf (b).real);
        }

        return calculateOthers (scope, newValue);
    }

private:
    [[gnu::noinline]] Result calculateOthers (Scope& scope, Value& newValue)    { return Operator::calculate (scope, newValue); }
};

/** Comparisons, which are mostly conditions. */
template <typename Operation>
class ComparisonOperator : public BinaryOperator
{
public:
    using BinaryOperator::BinaryOperator;

    bool isTrue (Scope& scope) override
    {
        const auto& a = left.getPlaced (scope);
        const auto& b = right.getPlaced (scope);

        if (isInt64 (a) && isInt64 (b))     return Operation::holds (bitsOf (a).int64, bitsOf (b).int64);
        if (isReal (a) && isReal (b))       return Operation::holds (bitsOf (a).real, bitsOf (b).real);

        return isTrueForOthers (scope);
    }

    const juce::var& evaluate (Scope& scope, Value& newValue) override
    {
        return *withNumbers (scope, newValue,
                             [&] (auto a, auto b)               { return &newValue.set (Operation::holds (a, b)); },
                             [] (const juce::var& result)       { return &result; });
    }

protected:
    juce::var getWithInts (juce::int64 a, juce::int64 b) const override     { return Operation::holds (a, b); }
    juce::var getWithDoubles (double a, double b) const override            { return Operation::holds (a, b); }
    juce::var getWithStrings (const juce::String& a, const juce::String& b) const override  { return Operation::holds (a.compare (b), 0); }
    TokenType getOperation() const noexcept override                        { return Operation::token; }

private:
    [[gnu::noinline]] bool isTrueForOthers (Scope& scope) const
    {
        Value scratch;
        return withNumbers (scope, scratch,
                            [] (auto a, auto b)                 { return Operation::holds (a, b); },
                            [] (const juce::var& result)        { return static_cast<bool> (result); });
    }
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
        static Result apply (Int a, Int b) noexcept         { return static_cast<Int> (static_cast<Bits> (a) + static_cast<Bits> (b)); }
        static Result apply (double a, double b) noexcept   { return a + b; }
    };

    struct Subtract
    {
        static constexpr TokenType token = TokenTypes::minus;
        static Result apply (Int a, Int b) noexcept         { return static_cast<Int> (static_cast<Bits> (a) - static_cast<Bits> (b)); }
        static Result apply (double a, double b) noexcept   { return a - b; }
    };

    struct Multiply
    {
        static constexpr TokenType token = TokenTypes::times;
        static Result apply (Int a, Int b) noexcept         { return static_cast<Int> (static_cast<Bits> (a) * static_cast<Bits> (b)); }
        static Result apply (double a, double b) noexcept   { return a * b; }
    };

    /** Always a double. */
    struct Divide
    {
        static constexpr TokenType token = TokenTypes::divide;
        static Result apply (double a, double b) noexcept   { return b != 0.0 ? a / b : infinity; }
        static Result apply (Int a, Int b) noexcept         { return apply (static_cast<double> (a), static_cast<double> (b)); }
    };

    /** Doubles are rounded first. */
    struct Modulo
    {
        static constexpr TokenType token = TokenTypes::modulo;
        static Result apply (Int a, Int b) noexcept         { return b == 0 ? Result (infinity) : Result (b == -1 ? Int (0) : a % b); }
        static Result apply (double a, double b) noexcept   { return apply (Int (juce::roundToInt (a)), Int (juce::roundToInt (b))); }
    };

    struct Less             { static constexpr TokenType token = TokenTypes::lessThan;              static bool holds (auto a, auto b) noexcept { return a < b; } };
    struct LessOrEqual      { static constexpr TokenType token = TokenTypes::lessThanOrEqual;       static bool holds (auto a, auto b) noexcept { return a <= b; } };
    struct Greater          { static constexpr TokenType token = TokenTypes::greaterThan;           static bool holds (auto a, auto b) noexcept { return a > b; } };
    struct GreaterOrEqual   { static constexpr TokenType token = TokenTypes::greaterThanOrEqual;    static bool holds (auto a, auto b) noexcept { return a >= b; } };
    struct Equal            { static constexpr TokenType token = TokenTypes::equals;                static bool holds (auto a, auto b) noexcept { return a == b; } };
    struct NotEqual         { static constexpr TokenType token = TokenTypes::notEquals;             static bool holds (auto a, auto b) noexcept { return a != b; } };
}

//==============================================================================
/** Arithmetic that also works on a buffer, in place. */
template <typename Operation, auto changeBuffer>
class BufferOperator : public ArithmeticOperator<Operation>
{
public:
    using ArithmeticOperator<Operation>::ArithmeticOperator;

protected:
    juce::var getWithArrayOrObject (const juce::var& a, const juce::var& b) const override
    {
        auto* buffer = ObjectKind (a).getBuffer();

        if (buffer == nullptr)
            return BinaryOperator::getWithArrayOrObject (a, b);

        changeBuffer (*buffer, b, this->location);
        return a;
    }
};

class AdditionOp : public BufferOperator<operations::Add, BufferArithmetic::add>
{
public:
    using BufferOperator::BufferOperator;

protected:
    juce::var getWithStrings (const juce::String&, const juce::String&) const override;
};

using SubtractionOp = BufferOperator<operations::Subtract, BufferArithmetic::subtract>;
using MultiplyOp = BufferOperator<operations::Multiply, BufferArithmetic::multiply>;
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
template <bool isOr>
class LogicalOperator : public BinaryOperatorBase
{
public:
    using BinaryOperatorBase::BinaryOperatorBase;

    bool isTrue (Scope& scope) override                                     { return left->isTrue (scope) == isOr ? isOr : right->isTrue (scope); }
    const juce::var& evaluate (Scope& scope, Value& newValue) override      { return newValue.set (isTrue (scope)); }
};

using LogicalAndOp = LogicalOperator<false>;
using LogicalOrOp = LogicalOperator<true>;

//==============================================================================
/** Bitwise operators and shifts know integers only. */
template <typename Operation>
class IntegerOperator : public BinaryOperator
{
public:
    using BinaryOperator::BinaryOperator;

    Result calculate (Scope& scope, Value& newValue) override
    {
        return withNumbers (scope, newValue,
                            [this]<typename Number> (Number a, Number b) -> Result
                            {
                                if constexpr (std::is_same_v<Number, juce::int64>)
                                    return Operation::apply (a, b);
                                else
                                    throwTypeError ("Double");
                            },
                            [] (const juce::var& result)        { return Result (result); });
    }

    const juce::var& evaluate (Scope& scope, Value& newValue) override
    {
        const auto result = IntegerOperator::calculate (scope, newValue);
        return result.isNumber() ? newValue.set (result.getBits()) : result.getReference();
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
        const ScriptComplaint::Question question;
        Value value;
        const auto* type = bitsOf (tested.get (scope, value)).type;
        return newValue.set (type != varTypes.none && type != varTypes.undefined);
    }

private:
    const Operand tested;
};

} // namespace orva::script
