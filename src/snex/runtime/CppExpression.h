#pragma once

#include "snex/runtime/CppText.h"

namespace snex::jit
{

/** An operator with its operands, grouped as one of the two languages does it; or without one a part that both read alike. */
struct CppExpression
{
    /** With the type that C++ gives it. A cast is the keyword of its type. */
    static CppExpression apply (Token op, std::vector<CppExpression> operands);

    static bool isComparison (Token) noexcept;
    static bool isLogical (Token t) noexcept        { return t == Token::logicalAnd || t == Token::logicalOr; }

    /** The same for two expressions that differ only by rounding: sums and products in another order. */
    juce::String getMeaning() const;

    /** In such a way that the language reads what C++ does, with the fewest brackets and casts. */
    juce::String write() const;

    /** The same as a number of another type. */
    juce::String writeAs (Types::TypeId type) const         { return convert (write(), type); }

    /** The same as a condition: the language has only 0 and 1. */
    CppExpression asTruth() const                           { return isTruth ? *this : apply (Token::notEquals, { *this, makeZero (type) }); }

    /** As "!" makes it. */
    CppExpression negated() const                           { return isTruth ? apply (Token::logicalNot, { *this }) : apply (Token::equals, { *this, makeZero (type) }); }

    Token op = Token::eof;
    Types::TypeId type = Types::Dynamic;
    bool isTruth = false;           // 0 or 1
    bool isConstant = false;
    bool isOpen = false;            // the text has an operator outside of brackets
    juce::String text;              // without an operator: as it has to be written
    const char* place = nullptr;    // and where it stands in the program
    std::vector<CppExpression> operands;

private:
    static CppExpression makeZero (Types::TypeId);

    void collectMeanings (Token plus, Token minus, bool isInverted, juce::StringArray&) const;
    juce::String getMeaningOfLogical (Token) const;
    juce::String convert (const juce::String& text, Types::TypeId) const;
    juce::String writeOperand (size_t index) const;
    juce::String writePrefix() const;
    bool endsWithNot() const;
};

} // namespace snex::jit
