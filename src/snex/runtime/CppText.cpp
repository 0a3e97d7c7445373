#include "snex/runtime/CppText.h"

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

juce::String CppText::write (const juce::String& program) const
{
    // From left to right, and the outer ones first
    auto sorted = frames;
    std::stable_sort (sorted.begin(), sorted.end(), [] (auto& a, auto& b)
    {
        return a.range.start != b.range.start ? a.range.start < b.range.start : a.range.end > b.range.end;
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
        closeUntil (frame.range.start);
        writeUntil (frame.range.start);
        result << frame.start;
        open.push_back (&frame);
    }

    const auto* const end = program.getCharPointer().findTerminatingNull().getAddress();
    closeUntil (end);
    writeUntil (end);
    return result;
}

} // namespace snex::jit
