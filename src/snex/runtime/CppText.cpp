/*
 * Collects what is reported about a program and writes the program with brackets, casts and values
 * put in. setOperands() has to come first for a node, because addCast(), addDivisor() and
 * addValue() look up the places of its operands and leave an unknown node alone. They store
 * frames: ranges of the source with text to put around them or in their place. write() merges a
 * sorted copy of the frames with the source in one pass. The ranges are raw pointers, so write()
 * needs the very text in memory that they point into.
 */
#include "snex/runtime/CppText.h"

namespace snex::jit
{

int CppText::getPrecedence (Token t) noexcept
{
    switch (t)
    {
        case Token::logicalOr:          return 1;
        case Token::logicalAnd:         return 2;
        case Token::equals:
        case Token::notEquals:          return 3;
        case Token::plus:
        case Token::minus:              return 5;
        case Token::times:
        case Token::divide:
        case Token::modulo:             return 6;
        // "<" and its relatives end up here, between "==" and "+": C++ reads "a == b < c" as a ==
        // (b < c).
        default:                        return 4;
    }
}

Types::TypeId CppText::getCommonType (Types::TypeId a, Types::TypeId b) noexcept
{
    const auto getRank = [] (Types::TypeId t) { return t == Types::Double ? 2 : t == Types::Float ? 1 : 0; };
    return Types::isNumber (a) && Types::isNumber (b) && getRank (a) < getRank (b) ? b : a;
}

void CppText::addBrackets (Range range)
{
    frames.push_back ({ range, "(", ")" });
}

void CppText::setOperands (Operations::Expression& node, Token op, std::vector<Operand> parts)
{
    operators[&node] = { &node, op, std::move (parts), {}, false };
}

void CppText::addExpression (const Operand& expression)
{
    // An expression in several pairs of brackets comes here once for each.
    if (expressions.empty() || expressions.back().node != expression.node)
        expressions.push_back (expression);
}

void CppText::addRemark (const CodeLocation& location, const juce::String& message)
{
    // Each copy of an inlined function makes the same remark.
    if (std::none_of (remarks.begin(), remarks.end(), [&] (auto& r) { return r.line == location.getLineNumber() && r.message == message; }))
        remarks.push_back ({ location.getLineNumber(), message, {}, {} });
}

void CppText::addFrame (const Operations::Statement& node, int operand, const juce::String& start, const juce::String& end)
{
    if (const auto found = operators.find (&node); found != operators.end() && juce::isPositiveAndBelow (operand, found->second.operands.size()))
        frames.push_back ({ found->second.operands[(size_t) operand].text, start, end });
}

void CppText::addCast (const Operations::Statement& node, int operand, Types::TypeId type)
{
    addFrame (node, operand, Types::getTypeName (type) + " (", ")");

    if (const auto found = operators.find (&node); found != operators.end())
        found->second.casts[operand] = type;
}

void CppText::addDivisor (const Operations::Statement& node, int operand, Token op)
{
    // The GNU operator "?:" gives its left side unless that is 0, and evaluates it once. A divisor
    // of 0 becomes 1 for a remainder, where 7 % 1 is 0, and INT_MIN for a division, where 7 /
    // INT_MIN is 0 too.
    addFrame (node, operand, "((", op == Token::modulo ? ") ?: 1)" : ") ?: INT_MIN)");
}

/** In brackets if it would run together with a minus before it. */
static juce::String writeNumber (const TypedValue& value)
{
    const auto text = value.toSource();
    return text.startsWithChar ('-') ? "(" + text + ")" : text;
}

void CppText::addValue (const Operations::Statement& node, const TypedValue& value, bool isOther)
{
    const auto found = operators.find (&node);

    // Infinity and NaN have no plain literal, so such an expression stays as it was written.
    if (found == operators.end() || ! std::isfinite (value.toDouble()))
        return;

    const auto& operands = found->second.operands;
    frames.push_back ({ { operands.front().text.start, operands.back().text.end }, writeNumber (value), {}, true });
    found->second.hasOtherValue = isOther;
}

juce::String CppText::write (const juce::String& program) const
{
    // From left to right, and the outer ones first
    auto sorted = frames;
    std::stable_sort (sorted.begin(), sorted.end(), [] (auto& a, auto& b)
    {
        // Of frames with the same start the widest comes first, so that they nest. For equal
        // ranges a replacement comes last: a cast around it would otherwise start before `written`
        // and be dropped.
        if (a.range.start != b.range.start)
            return a.range.start < b.range.start;

        return a.range.end != b.range.end ? a.range.end > b.range.end : a.isReplacement < b.isReplacement;
    });

    juce::String result;
    std::vector<const Frame*> open;
    // The first character of the source that is neither copied nor replaced yet.
    const auto* written = program.getCharPointer().getAddress();

    const auto writeUntil = [&] (const char* place)
    {
        result << juce::String (juce::CharPointer_UTF8 (written), juce::CharPointer_UTF8 (place));
        written = place;
    };

    const auto closeUntil = [&] (const char* place)
    {
        for (; ! open.empty() && open.back()->range.end <= place; open.pop_back())
        {
            writeUntil (open.back()->range.end);
            result << open.back()->end;
        }
    };

    for (const auto& frame : sorted)
    {
        // It lies inside of what was replaced.
        if (frame.range.start < written)
            continue;

        // Closing comes first, so that an end text stands right behind its part. With one pair of
        // brackets for "b - c", the text "a - b - c" is put together from "a - ", "(", "b - c" and
        // ")".
        closeUntil (frame.range.start);
        writeUntil (frame.range.start);
        result << frame.start;

        if (frame.isReplacement)
            written = frame.range.end;
        else
            open.push_back (&frame);
    }

    const auto* const end = program.getCharPointer().findTerminatingNull().getAddress();
    closeUntil (end);
    writeUntil (end);
    return result;
}

} // namespace snex::jit
