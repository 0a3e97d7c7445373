#pragma once

#include "snex/nodes/Statement.h"

namespace snex::jit
{

/** Writes a program so that C++ makes the same of it.

    The language groups operators from the right, and one of their sides decides the type. Whoever parses and checks a program for this
    object tells it so, and it adds the brackets and casts that say the same to C++. All else stays as it was written. */
class CppText
{
public:
    struct Range
    {
        const char* start;
        const char* end;
    };

    /** C++ would take these operands apart. */
    void addBrackets (Range);

    /** Where the first children of a node stand. */
    void setOperands (Operations::Statement&, std::vector<Range>);

    /** The node takes an operand as another type, which C++ wouldn't do. */
    void addCast (const Operations::Statement&, int operand, Types::TypeId);

    /** The node divides whole numbers by an operand. The result for 0 is 0, where a C++ program would crash. */
    void addDivisor (const Operations::Statement&, int operand, Token op);

    /** The node has a constant value, which C++ would compute otherwise. */
    void addValue (const Operations::Statement&, const TypedValue&);

    juce::String write (const juce::String& program) const;

private:
    struct Operands
    {
        Operations::Statement::Ptr keepAlive;       // or another node could come to its address
        std::vector<Range> texts;
    };

    /** What comes before and behind a part of the text, or instead of it. */
    struct Frame
    {
        Range range;
        juce::String start, end;
        bool isReplacement = false;
    };

    /** Later ones come inside of earlier ones with the same range. */
    void addFrame (const Operations::Statement&, int operand, const juce::String& start, const juce::String& end);

    std::unordered_map<const Operations::Statement*, Operands> operands;
    std::vector<Frame> frames;
};

} // namespace snex::jit
