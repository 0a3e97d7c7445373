#pragma once

#include <map>
#include <unordered_set>
#include "snex/nodes/Statement.h"
#include "snex/runtime/CompilerWarning.h"

namespace snex::jit
{

/** Knows where C++ reads a program otherwise.

    The language groups operators from the right, and one of their sides decides the type. The parser and the nodes tell this object so, if
    somebody wants to know. It writes the program so that C++ makes the same of it, with brackets and casts where these are needed, and finds
    the places that have to be written in another way if the program is to compute what C++ makes of it. */
class CppText
{
public:
    /** How strongly an operator between two operands binds in C++. */
    static int getPrecedence (Token) noexcept;

    /** The type in which C++ computes with two numbers: the larger one. */
    static Types::TypeId getCommonType (Types::TypeId, Types::TypeId) noexcept;

    /** Stands for a cast to a number. */
    static Token getKeyword (Types::TypeId t) noexcept      { return t == Types::Double ? Token::doubleType : t == Types::Float ? Token::floatType : Token::intType; }

    struct Range
    {
        const char* start;
        const char* end;
    };

    /** An expression as it was written. As a part of another one it has its brackets. */
    struct Operand
    {
        Operations::Expression::Ptr node;
        Range text;
        bool isCondition = false;
    };

    /** C++ would take these operands apart. */
    void addBrackets (Range);

    /** The operands of an operator. An assignment has its value first, and a cast is the keyword of its type. */
    void setOperands (Operations::Expression&, Token op, std::vector<Operand>);

    /** An expression that no other one takes apart: what stands in brackets, an argument, a condition. Inner ones come first. */
    void addExpression (const Operand&);

    /** The expression that was added last stands in brackets. */
    void setInBrackets()                        { inBrackets.insert (expressions.back().node.get()); }

    /** A variable gets a value. */
    void addWrite (const Operations::Expression::Ptr& target, const Operations::Expression::Ptr& value)   { writes.push_back ({ target, value }); }

    /** A function returns a value, which becomes that type. */
    void addReturn (const Operations::Expression::Ptr& value, Types::TypeId type)      { returns.push_back ({ value, type }); }

    /** No function takes arguments of these types, perhaps because C++ would give this one another. */
    void addMisfit (const Operations::Expression& argument)     { misfits.insert (&argument); }

    /** C++ would do something else here for another reason. */
    void addRemark (const CodeLocation&, const juce::String&);

    /** The node takes an operand as another type, which C++ wouldn't do. */
    void addCast (const Operations::Statement&, int operand, Types::TypeId);

    /** The node divides whole numbers by an operand. The result for 0 is 0, where a C++ program would crash. */
    void addDivisor (const Operations::Statement&, int operand, Token op);

    /** The node has a constant value. `isOther` when C++ would get another one, and not only compute it in another way. */
    void addValue (const Operations::Statement&, const TypedValue&, bool isOther);

    juce::String write (const juce::String& program) const;

    /** From top to bottom. Where only rounding differs there is none. Call it when the program is compiled. */
    std::vector<CompilerWarning> findDifferences() const;

private:
    class Comparison;

    struct Operator
    {
        Operations::Expression::Ptr node;           // or another one could come to its address
        Token op;                                   // optimisations change that of the node
        std::vector<Operand> operands;
        std::map<int, Types::TypeId> casts;         // of operands
        bool hasOtherValue = false;
    };

    /** The text before and behind a part, or instead of it. */
    struct Frame
    {
        Range range;
        juce::String start, end;
        bool isReplacement = false;
    };

    /** Later ones come inside of earlier ones with the same range. */
    void addFrame (const Operations::Statement&, int operand, const juce::String& start, const juce::String& end);

    std::unordered_map<const Operations::Statement*, Operator> operators;
    std::vector<Operand> expressions;
    std::unordered_set<const Operations::Statement*> inBrackets, misfits;
    std::vector<std::pair<Operations::Expression::Ptr, Operations::Expression::Ptr>> writes;
    std::vector<std::pair<Operations::Expression::Ptr, Types::TypeId>> returns;
    std::vector<CompilerWarning> remarks;
    std::vector<Frame> frames;
};

} // namespace snex::jit
