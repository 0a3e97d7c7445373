#pragma once

#include <span>
#include "scripting/engine/nodes/Operators.h"
#include "scripting/engine/parse/JavaScriptCheck.h"

namespace orva::script
{

/** The token of a binary operator and the node that it becomes. */
struct OperatorType
{
    using NodePtr = std::unique_ptr<BinaryOperatorBase>;

    TokenType token;
    NodePtr (*make) (const CodeLocation&, ExpPtr left, ExpPtr right);

    static const OperatorType* find (std::span<const OperatorType> types, TokenType token) noexcept
    {
        for (auto& type : types)
            if (type.token == token)
                return &type;

        return nullptr;
    }
};

namespace operators
{
    using namespace TokenTypes;

    template <typename Node>
    OperatorType::NodePtr make (const CodeLocation& l, ExpPtr a, ExpPtr b)
    {
        if constexpr (requires { typename Node::OperationType; })
            if (! a->getPlace().isEmpty() && ! b->getPlace().isEmpty())
                return std::make_unique<LeafOperator<Node>> (l, std::move (a), std::move (b));

        return std::make_unique<Node> (l, std::move (a), std::move (b));
    }

    template <typename Node>
    constexpr OperatorType type (TokenType token)       { return { token, make<Node> }; }

    // The operators of one list bind equally tightly, from left to right.
    inline constexpr OperatorType logic[] =
    {
        { logicalAnd, JavaScriptCheck::makeAnd }, { logicalOr, JavaScriptCheck::makeOr },
        type<BitwiseAndOp> (bitwiseAnd), type<BitwiseOrOp> (bitwiseOr), type<BitwiseXorOp> (bitwiseXor)
    };

    inline constexpr OperatorType comparisons[] =
    {
        type<EqualsOp> (equals), type<NotEqualsOp> (notEquals), type<TypeEqualsOp> (typeEquals), type<TypeNotEqualsOp> (typeNotEquals),
        type<LessThanOp> (lessThan), type<LessThanOrEqualOp> (lessThanOrEqual),
        type<GreaterThanOp> (greaterThan), type<GreaterThanOrEqualOp> (greaterThanOrEqual)
    };

    inline constexpr OperatorType shifts[]   = { type<LeftShiftOp> (leftShift), type<RightShiftOp> (rightShift), type<RightShiftUnsignedOp> (rightShiftUnsigned) };
    inline constexpr OperatorType sums[]     = { type<AdditionOp> (plus), type<SubtractionOp> (minus) };
    inline constexpr OperatorType products[] = { type<MultiplyOp> (times), type<DivideOp> (divide), { modulo, JavaScriptCheck::makeModulo } };

    inline constexpr OperatorType inPlace[] =
    {
        type<AdditionOp> (plusEquals), type<SubtractionOp> (minusEquals), type<MultiplyOp> (timesEquals), type<DivideOp> (divideEquals),
        { moduloEquals, JavaScriptCheck::makeModulo }, type<LeftShiftOp> (leftShiftEquals), type<RightShiftOp> (rightShiftEquals),
        type<BitwiseAndOp> (andEquals), type<BitwiseOrOp> (orEquals), type<BitwiseXorOp> (xorEquals)
    };
}

} // namespace orva::script
