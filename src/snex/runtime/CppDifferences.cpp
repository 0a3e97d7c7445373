#include "snex/nodes/Access.h"
#include "snex/nodes/Assignment.h"
#include "snex/nodes/FunctionCall.h"
#include "snex/nodes/Immediate.h"
#include "snex/nodes/Operators.h"
#include "snex/runtime/CppExpression.h"

#include <numeric>
#include <set>

namespace snex::jit
{

using namespace Operations;

/** Reads each expression twice: as the language does, which is what the compiler has told, and as C++ would. Where the two compute something else,
    it writes what C++ reads in such a way that the language reads it, too. What stands in brackets is looked at before what is around it. */
class CppText::Comparison
{
public:
    explicit Comparison (const CppText&);

    std::vector<CompilerWarning> getDifferences() const;

private:
    /** What was found out about an expression. */
    struct Result
    {
        const Expression* node;
        Range text;
        size_t firstInner;              // the index of the first expression that stands in it
        juce::String replacement;
        Types::TypeId type;             // to C++
        bool isTruth, isConstant, isDifferent, isCovered = false;       // by a larger one that is different
    };

    /** An operand, and what stands before it. */
    struct Element
    {
        Token op = Token::eof;
        std::vector<Token> prefixes;
        CppExpression operand;
    };

    const Operator* findOperator (const Operand&) const;
    const Result* findResult (const Expression*) const;
    void compare (const Operand&);
    juce::String compareAssignment (const Operator&, bool& isDifferent);

    CppExpression readOperand (const Operand&);
    CppExpression readOwn (const Operand&, bool isInside = true);
    CppExpression readCpp (const Operand&, bool isInside = true);
    void flatten (const Operand&, bool isInside, std::vector<Element>&);
    static CppExpression group (std::vector<Element>&, size_t& position, int minPrecedence);

    std::vector<const Result*> getInner (Range) const;
    Types::TypeId findArgumentType (const FunctionCall&, Range) const;
    juce::String splice (Range, const FunctionCall*);

    const CppText& owner;
    std::vector<Result> results;
    std::vector<size_t> inner;          // of the present expression: those that stand directly in it, the last one first
    std::set<juce::String> flags;       // variables that are never anything but 0 or 1
    bool hasNewType = false;            // an argument was converted to what the function takes
};

//==============================================================================
static juce::String getVariableName (const Expression& e)
{
    if (const auto* const dot = dynamic_cast<const DotOperator*> (&e))
        return dot->getMember().symbol.id.toString();

    const auto* const reference = dynamic_cast<const VariableReference*> (&e);
    return reference != nullptr ? reference->symbol.id.toString() : juce::String();
}

static bool isConstant (const Expression& e)
{
    if (const auto* const dot = dynamic_cast<const DotOperator*> (&e))
        return dynamic_cast<const VariableReference*> (dot->getChild (0)) != nullptr && ! dot->getObject().getType().isComplex();

    const auto* const reference = dynamic_cast<const VariableReference*> (&e);
    return e.isConstExpr() || (reference != nullptr && reference->variable == nullptr);
}

/** Whether only rounding differs when the operand of a comparison is cast. In other places a double that becomes a float takes the digits of all that follows. */
static bool isOnlyRounded (const Expression& operand, Types::TypeId type, bool isCompared)
{
    const auto* const number = dynamic_cast<const Immediate*> (&operand);
    return isCompared && (type == Types::Float || (number != nullptr && number->value.toDouble() == number->value.toInt()));
}

CppText::Comparison::Comparison (const CppText& o) : owner (o)
{
    std::set<juce::String> defined, others;

    for (const auto& [target, value] : owner.writes)
    {
        const auto found = owner.operators.find (value.get());
        const auto op = found != owner.operators.end() ? found->second.op : Token::eof;
        const auto* const number = dynamic_cast<const Immediate*> (value.get());
        const auto isTruth = number != nullptr ? number->value.getType() == Types::Integer && juce::isPositiveAndBelow (number->value.toInt(), 2) : CppExpression::isComparison (op);
        const auto name = getVariableName (*target);
        const auto* const definition = dynamic_cast<const VariableReference*> (target.get());

        if (definition != nullptr && definition->isLocalDefinition)
            defined.insert (name);

        if (target->getType().isRef)
            others.insert (getVariableName (*value));

        if (! isTruth)
            others.insert (name);
    }

    // The first value of a parameter is unknown.
    std::set_difference (defined.begin(), defined.end(), others.begin(), others.end(), std::inserter (flags, flags.end()));

    for (const auto& expression : owner.expressions)
        compare (expression);
}

std::vector<CompilerWarning> CppText::Comparison::getDifferences() const
{
    std::vector<CompilerWarning> differences;

    for (size_t i = 0; i < results.size(); ++i)
    {
        const auto& [node, text, firstInner, replacement, type, isTruth, isConst, isDifferent, isCovered] = results[i];

        if (! isDifferent || isCovered)
            continue;

        const auto& program = node->location.program;
        const auto* const start = program.getCharPointer().getAddress();
        CodeLocation place (program);
        place.moveTo (text.start);

        const auto written = juce::String (juce::CharPointer_UTF8 (text.start), juce::CharPointer_UTF8 (text.end));
        const auto onOneLine = [] (const juce::String& s) { return juce::StringArray::fromTokens (s, " \t\r\n", {}).joinIntoString (" "); };
        differences.push_back ({ place.getLineNumber(), "write " + onOneLine (replacement) + " to get what C++ makes of " + onOneLine (written),
                                 { (int) (text.start - start), (int) (text.end - start) }, replacement });
    }

    return differences;
}

//==============================================================================
const CppText::Operator* CppText::Comparison::findOperator (const Operand& o) const
{
    const auto found = owner.operators.find (o.node.get());
    return found != owner.operators.end() ? &found->second : nullptr;
}

const CppText::Comparison::Result* CppText::Comparison::findResult (const Expression* node) const
{
    const auto found = std::find_if (inner.begin(), inner.end(), [&] (auto i) { return results[i].node == node; });
    return found != inner.end() ? &results[*found] : nullptr;
}

void CppText::Comparison::compare (const Operand& expression)
{
    inner.clear();
    hasNewType = false;
    auto first = results.size();

    while (first > 0 && results[first - 1].text.start >= expression.text.start && results[first - 1].text.end <= expression.text.end)
    {
        inner.push_back (first - 1);
        first = results[first - 1].firstInner;
    }

    const auto* const op = findOperator (expression);
    const auto plain = splice (expression.text, dynamic_cast<const FunctionCall*> (expression.node.get()));
    Result result { expression.node.get(), expression.text, first, plain, expression.node->getType().typeId, false, false, hasNewType };

    if (op != nullptr && dynamic_cast<const Assignment*> (expression.node.get()) != nullptr)
    {
        result.replacement = compareAssignment (*op, result.isDifferent);
    }
    else
    {
        const auto cpp = readCpp (expression, false);
        result.type = cpp.type;
        result.isTruth = cpp.isTruth;
        result.isConstant = cpp.isConstant;
        const auto better = expression.isCondition && cpp.type != Types::Integer ? cpp.asTruth().write() : cpp.write();

        // Another type inside may need something outside, too
        const auto hasOtherPart = std::any_of (inner.begin(), inner.end(), [&] (auto i) { return results[i].type != results[i].node->getType().typeId; });
        const auto needsMore = hasOtherPart && better.removeCharacters (" ()\t\r\n") != plain.removeCharacters (" ()\t\r\n");

        if (readOwn (expression, false).getMeaning() != cpp.getMeaning() || needsMore || hasNewType)
        {
            result.isDifferent = true;
            result.replacement = better;
        }
    }

    if (result.isDifferent)
        for (auto i = first; i < results.size(); ++i)
            results[i].isCovered = true;

    results.push_back (result);
}

/** The value becomes what the target is before it is used, which matters if that is a whole number. */
juce::String CppText::Comparison::compareAssignment (const Operator& op, bool& isDifferent)
{
    const auto value = readOperand (op.operands[0]), target = readOperand (op.operands[1]);
    const auto* const number = dynamic_cast<const Immediate*> (op.operands[0].node.get());
    const auto isWhole = value.type == Types::Integer || (number != nullptr && number->value.toDouble() == number->value.toInt());

    if (! Types::isNumber (value.type) || ! Types::isNumber (target.type) || (op.op == Token::modulo ? target.type == Types::Integer && isWhole : target.type != Types::Integer || isWhole))
        return {};

    isDifferent = true;
    return target.text + " = " + CppExpression::apply (op.op, { target, value }).write();
}

//==============================================================================
CppExpression CppText::Comparison::readOperand (const Operand& operand)
{
    const auto& node = *operand.node;
    const auto* const result = findResult (&node);
    CppExpression term;
    term.type = result != nullptr ? result->type : node.getType().typeId;
    const auto* const call = dynamic_cast<const FunctionCall*> (&node);
    term.text = splice (operand.text, call);

    // Math.max gives what it gets
    if (call != nullptr && result == nullptr && call->getNumArguments() > 0 && term.type == call->getArgument (0).getType().typeId)
        if (const auto type = findArgumentType (*call, operand.text); type != Types::Dynamic)
            term.type = type;

    term.place = operand.text.start;
    term.isOpen = findOperator (operand) != nullptr && ! owner.inBrackets.contains (&node);
    term.isConstant = isConstant (node) || (result != nullptr && result->isConstant);
    const auto* const number = dynamic_cast<const Immediate*> (&node);
    term.isTruth = (result != nullptr && result->isTruth) || flags.contains (getVariableName (node)) || (number != nullptr && juce::isPositiveAndBelow (number->value.toInt(), 2));
    return term;
}

/** As the compiler has read it. */
CppExpression CppText::Comparison::readOwn (const Operand& operand, bool isInside)
{
    const auto* const op = findOperator (operand);

    if (op == nullptr || (isInside && (owner.inBrackets.contains (operand.node.get()) || findResult (operand.node.get()) != nullptr)))
        return readOperand (operand);

    CppExpression term;
    term.op = op->op;
    term.type = operand.node->getType().typeId;
    term.isTruth = CppExpression::isComparison (op->op) || CppExpression::isLogical (op->op) || op->op == Token::logicalNot;

    for (int i = 0; i < (int) op->operands.size(); ++i)
    {
        const auto& part = op->operands[(size_t) i];
        auto read = readOwn (part);

        if (const auto cast = op->casts.find (i); cast != op->casts.end() && ! isOnlyRounded (*part.node, cast->second, CppExpression::isComparison (op->op)))
            read = CppExpression::apply (getKeyword (cast->second), { read });
        else if ((CppExpression::isLogical (op->op) || op->op == Token::logicalNot) && ! read.isTruth)
            read = CppExpression::apply (Token::bitwiseAnd, { read });      // only one bit of it counts

        term.operands.push_back (std::move (read));
    }

    return op->hasOtherValue ? CppExpression::apply (Token::eof, { term }) : term;
}

void CppText::Comparison::flatten (const Operand& operand, bool isInside, std::vector<Element>& elements)
{
    const auto* const op = findOperator (operand);

    if (op == nullptr || op->op == Token::question || (isInside && owner.inBrackets.contains (operand.node.get())))
    {
        elements.back().operand = readOperand (operand);
        return;
    }

    if (op->operands.size() == 1)
        elements.back().prefixes.push_back (op->op);

    flatten (op->operands[0], true, elements);

    if (op->operands.size() == 2)
    {
        elements.push_back ({ op->op, {}, {} });
        flatten (op->operands[1], true, elements);
    }
}

CppExpression CppText::Comparison::readCpp (const Operand& operand, bool isInside)
{
    if (const auto* const op = findOperator (operand); ! isInside && op != nullptr && op->op == Token::question)
        return CppExpression::apply (op->op, { readCpp (op->operands[0]), readOperand (op->operands[1]), readOperand (op->operands[2]) });

    std::vector<Element> elements (1);
    flatten (operand, isInside, elements);
    size_t position = 0;
    return group (elements, position, 0);
}

CppExpression CppText::Comparison::group (std::vector<Element>& elements, size_t& position, int minPrecedence)
{
    auto& element = elements[position++];
    auto left = std::move (element.operand);

    for (auto prefix = element.prefixes.rbegin(); prefix != element.prefixes.rend(); ++prefix)
        left = *prefix == Token::logicalNot ? left.negated() : CppExpression::apply (*prefix, { left });

    while (position < elements.size() && getPrecedence (elements[position].op) > minPrecedence)
    {
        const auto op = elements[position].op;
        auto right = group (elements, position, getPrecedence (op));
        left = CppExpression::apply (op, { std::move (left), std::move (right) });
    }

    return left;
}

//==============================================================================
/** Of the present expression, from left to right. */
std::vector<const CppText::Comparison::Result*> CppText::Comparison::getInner (Range range) const
{
    std::vector<const Result*> found;

    for (auto i = inner.rbegin(); i != inner.rend(); ++i)
        if (const auto& result = results[*i]; result.text.start >= range.start && result.text.end <= range.end)
            found.push_back (&result);

    return found;
}

/** What the arguments of a built-in function become when C++ gives one of them another type, or `Dynamic` when they keep theirs. */
Types::TypeId CppText::Comparison::findArgumentType (const FunctionCall& call, Range range) const
{
    const auto arguments = getInner (range);
    const auto isSame = [] (const auto* argument) { return argument->type == argument->node->getType().typeId; };

    if (call.function.isCompiled || (int) arguments.size() != call.getNumArguments() || std::all_of (arguments.begin(), arguments.end(), isSame))
        return Types::Dynamic;

    return std::accumulate (arguments.begin(), arguments.end(), Types::Integer, [] (auto type, const auto* argument) { return getCommonType (type, argument->type); });
}

/** The text with all that is better inside. Functions take only the exact types, so arguments that get another one are cast. */
juce::String CppText::Comparison::splice (Range range, const FunctionCall* call)
{
    const auto parts = getInner (range);
    const auto commonType = call != nullptr ? findArgumentType (*call, range) : Types::Dynamic;
    auto numLeft = (int) parts.size();
    juce::String text;
    const auto* written = range.start;

    for (const auto* part : parts)
    {
        text << juce::String (juce::CharPointer_UTF8 (written), juce::CharPointer_UTF8 (part->text.start));
        written = part->text.end;
        const auto isArgument = call != nullptr && numLeft-- <= call->getNumArguments();
        const auto type = commonType != Types::Dynamic ? commonType : part->node->getType().typeId;

        if (isArgument && part->type != type && Types::isNumber (type))
        {
            CppExpression argument;
            argument.type = part->type;
            argument.text = part->replacement;
            argument.isOpen = owner.operators.contains (part->node);
            text << argument.writeAs (type);
            hasNewType = true;
        }
        else
        {
            text << part->replacement;
        }
    }

    return text + juce::String (juce::CharPointer_UTF8 (written), juce::CharPointer_UTF8 (range.end));
}

//==============================================================================
std::vector<CompilerWarning> CppText::findDifferences() const
{
    auto differences = Comparison (*this).getDifferences();
    differences.insert (differences.end(), remarks.begin(), remarks.end());
    std::stable_sort (differences.begin(), differences.end(), [] (auto& a, auto& b) { return a.line < b.line; });
    return differences;
}

} // namespace snex::jit
