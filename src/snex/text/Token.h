#pragma once

#include <juce_core/juce_core.h>

namespace snex::jit
{

/** A kind of program text. Keywords and operators stand in the order in which they are looked for:
    a longer operator before those that it begins with. */
enum class Token : juce::uint8
{
    eof,
    identifier,
    literal,

    // keywords
    floatType, intType, doubleType, boolType, voidType, autoType, constKeyword,
    span, dyn, wrap, blockType,
    trueKeyword, falseKeyword,
    ifKeyword, elseKeyword, forKeyword, returnKeyword, breakKeyword, continueKeyword,
    classKeyword, structKeyword, namespaceKeyword, usingKeyword, staticKeyword, publicKeyword, privateKeyword,

    // operators
    semicolon, dot, comma, openParen, closeParen, openBrace, closeBrace, openBracket, closeBracket, doubleColon, colon, question,
    typeEquals, equals, assign, typeNotEquals, notEquals, logicalNot,
    plusEquals, plusPlus, plus, minusEquals, minusMinus, minus, timesEquals, times, divideEquals, divide, moduloEquals, modulo,
    xorEquals, bitwiseXor, andEquals, logicalAnd, bitwiseAnd, orEquals, logicalOr, bitwiseOr,
    leftShiftEquals, lessThanOrEqual, leftShift, lessThan,
    rightShiftUnsigned, rightShiftEquals, rightShift, greaterThanOrEqual, greaterThan
};

constexpr Token firstKeyword = Token::floatType, firstOperator = Token::semicolon, lastOperator = Token::greaterThan;

/** As it stands in a program: "+=", "return"; "$identifier", "$literal" and "$eof" for the others. */
const char* getText (Token) noexcept;

/** As error messages name it: '+=', 'return', identifier. */
juce::String getTokenName (Token);

} // namespace snex::jit
