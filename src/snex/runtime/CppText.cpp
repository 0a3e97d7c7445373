#include "snex/runtime/CppText.h"

#include <charconv>

namespace snex::jit
{

void CppText::addBrackets (Range range)
{
    frames.push_back ({ range, "(", ")" });
}

void CppText::setOperands (Operations::Statement& node, std::vector<Range> texts)
{
    operands[&node] = { &node, std::move (texts) };
}

void CppText::addFrame (const Operations::Statement& node, int operand, const juce::String& start, const juce::String& end)
{
    if (const auto found = operands.find (&node); found != operands.end() && juce::isPositiveAndBelow (operand, found->second.texts.size()))
        frames.push_back ({ found->second.texts[(size_t) operand], start, end });
}

void CppText::addCast (const Operations::Statement& node, int operand, Types::TypeId type)
{
    addFrame (node, operand, Types::getTypeName (type) + " (", ")");
}

void CppText::addDivisor (const Operations::Statement& node, int operand, Token op)
{
    addFrame (node, operand, "((", op == Token::modulo ? ") ?: 1)" : ") ?: INT_MIN)");
}

/** The shortest text of exactly this number, in brackets if it would run together with a minus before it. */
static juce::String writeNumber (const TypedValue& value)
{
    const auto isFloat = value.getType() == Types::Float;
    std::array<char, 64> buffer {};

    if (isFloat)
        std::to_chars (buffer.begin(), buffer.end() - 1, value.toFloat());
    else
        std::to_chars (buffer.begin(), buffer.end() - 1, value.toDouble());

    juce::String text (buffer.data());

    if (value.getType() != Types::Integer && ! text.containsAnyOf (".e"))
        text << ".0";

    text << (isFloat ? "f" : "");
    return text.startsWithChar ('-') ? "(" + text + ")" : text;
}

void CppText::addValue (const Operations::Statement& node, const TypedValue& value)
{
    if (const auto found = operands.find (&node); found != operands.end() && std::isfinite (value.toDouble()))
        frames.push_back ({ { found->second.texts.front().start, found->second.texts.back().end }, writeNumber (value), {}, true });
}

juce::String CppText::write (const juce::String& program) const
{
    // From left to right, and the outer ones first
    auto sorted = frames;
    std::stable_sort (sorted.begin(), sorted.end(), [] (auto& a, auto& b)
    {
        if (a.range.start != b.range.start)
            return a.range.start < b.range.start;

        return a.range.end != b.range.end ? a.range.end > b.range.end : a.isReplacement < b.isReplacement;
    });

    juce::String result;
    std::vector<const Frame*> open;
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
        // Inside of what was replaced
        if (frame.range.start < written)
            continue;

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
