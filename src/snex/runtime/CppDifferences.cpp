#include "snex/nodes/Access.h"
#include "snex/nodes/Assignment.h"
#include "snex/nodes/FunctionCall.h"
#include "snex/nodes/Immediate.h"
#include "snex/nodes/Operators.h"
#include "snex/runtime/CppText.h"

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
    /** An operator with its operands, or without one something that both read alike. */
    struct Term
    {
        Token op = Token::eof;
        Types::TypeId type = Types::Dynamic;
        bool isTruth = false;           // 0 or 1
        bool isConstant = false;
        bool isOpen = false;            // the text has an operator outside of brackets
        juce::String text;              // as it has to be written. Of an operand alone
        const char* place = nullptr;
        std::vector<Term> parts;
    };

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
        Term operand;
    };

    const Operator* findOperator (const Operand&) const;
    const Result* findResult (const Expression*) const;
    void compare (const Operand&);
    juce::String compareAssignment (const Operator&, bool& isDifferent);

    Term readOperand (const Operand&);
    Term readOwn (const Operand&, bool isInside = true);
    Term readCpp (const Operand&);
    void flatten (const Operand&, bool isInside, std::vector<Element>&);
    static Term group (std::vector<Element>&, size_t& position, int minPrecedence);
    static Term makeTerm (Token, std::vector<Term>);
    static Term makeZero (Types::TypeId);

    std::vector<const Result*> getInner (Range) const;
    Types::TypeId findArgumentType (const FunctionCall&, Range) const;
    juce::String splice (Range, const FunctionCall*);
    static juce::String convert (const Term&, const juce::String& text, Types::TypeId);
    static juce::String write (const Term&);
    static juce::String writeTruth (const Term&);
    static juce::String writeOperand (const Term& parent, int index);

    const CppText& owner;
    std::vector<Result> results;
    std::vector<size_t> inner;          // of the present expression: those that stand directly in it, the last one first
    std::set<juce::String> flags;       // variables that are never anything but 0 or 1
    bool hasNewType = false;            // an argument was converted to what the function takes
};

//==============================================================================
static bool isComparison (Token t)      { return CppText::getPrecedence (t) == 3 || t == Token::lessThan || t == Token::lessThanOrEqual || t == Token::greaterThan || t == Token::greaterThanOrEqual; }
static bool isLogical (Token t)         { return t == Token::logicalAnd || t == Token::logicalOr; }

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
        const auto isTruth = number != nullptr ? number->value.getType() == Types::Integer && juce::isPositiveAndBelow (number->value.toInt(), 2) : isComparison (op);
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
        differences.push_back ({ place.getLineNumber(), onOneLine (written) + " isn't computed as in C++: write " + onOneLine (replacement),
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

/** The sum of what is added, the product of what is multiplied: in whatever order, only rounding differs. */
template <typename Term>
static juce::String getMeaning (const Term& term);

template <typename Term>
static void collect (const Term& term, Token plus, Token minus, bool isInverted, juce::StringArray& texts)
{
    const auto isDivisionOfWholeNumbers = term.op == Token::divide && term.type == Types::Integer;

    if (term.parts.size() == 2 && (term.op == plus || term.op == minus) && ! isDivisionOfWholeNumbers)
    {
        collect (term.parts[0], plus, minus, isInverted, texts);
        collect (term.parts[1], plus, minus, isInverted != (term.op == minus), texts);
        return;
    }

    juce::String text;

    if (plus == Token::plus)
    {
        juce::StringArray factors;
        collect (term, Token::times, Token::divide, false, factors);
        factors.sort (false);
        text = factors.joinIntoString ("*");
    }
    else if (term.parts.empty())
    {
        text = juce::String::toHexString ((juce::pointer_sized_int) term.place);
    }
    else if (isLogical (term.op))
    {
        // Both take "a && (b && c)" for the same
        const auto join = [&] (const auto& self, const Term& t) -> juce::String
        {
            return t.op == term.op ? self (self, t.parts[0]) + getText (t.op) + self (self, t.parts[1]) : getMeaning (t);
        };

        text = "(" + join (join, term) + ")";
    }
    else
    {
        text << getText (term.op) << "(";

        for (const auto& part : term.parts)
            text << getMeaning (part) << ",";

        text << ")";
    }

    texts.add ((isInverted ? "-" : "+") + text);
}

template <typename Term>
static juce::String getMeaning (const Term& term)
{
    juce::StringArray summands;
    collect (term, Token::plus, Token::minus, false, summands);
    summands.sort (false);
    return summands.joinIntoString (" ");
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
        const auto cpp = readCpp (expression);
        result.type = cpp.type;
        result.isTruth = cpp.isTruth;
        result.isConstant = cpp.isConstant;
        const auto better = expression.isCondition && cpp.type != Types::Integer ? writeTruth (cpp) : write (cpp);

        // Another type inside may need something outside, too
        const auto hasOtherPart = std::any_of (inner.begin(), inner.end(), [&] (auto i) { return results[i].type != results[i].node->getType().typeId; });
        const auto needsMore = hasOtherPart && better.removeCharacters (" ()\t\r\n") != plain.removeCharacters (" ()\t\r\n");

        if (getMeaning (readOwn (expression, false)) != getMeaning (cpp) || needsMore || hasNewType)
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
    return target.text + " = " + write (makeTerm (op.op, { target, value }));
}

//==============================================================================
CppText::Comparison::Term CppText::Comparison::readOperand (const Operand& operand)
{
    const auto& node = *operand.node;
    const auto* const result = findResult (&node);
    Term term;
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
CppText::Comparison::Term CppText::Comparison::readOwn (const Operand& operand, bool isInside)
{
    const auto* const op = findOperator (operand);

    if (op == nullptr || (isInside && (owner.inBrackets.contains (operand.node.get()) || findResult (operand.node.get()) != nullptr)))
        return readOperand (operand);

    Term term;
    term.op = op->op;
    term.type = operand.node->getType().typeId;

    for (int i = 0; i < (int) op->operands.size(); ++i)
    {
        const auto& part = op->operands[(size_t) i];
        auto read = readOwn (part);

        if (const auto cast = op->casts.find (i); cast != op->casts.end() && ! isOnlyRounded (*part.node, cast->second, isComparison (op->op)))
            read = makeTerm (getKeyword (cast->second), { read });
        else if ((isLogical (op->op) || op->op == Token::logicalNot) && read.op == Token::eof && ! read.isTruth)
            read = makeTerm (Token::bitwiseAnd, { read });      // only one bit of it counts

        term.parts.push_back (std::move (read));
    }

    return op->hasOtherValue ? makeTerm (Token::eof, { term }) : term;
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

CppText::Comparison::Term CppText::Comparison::readCpp (const Operand& operand)
{
    if (const auto* const op = findOperator (operand); op != nullptr && op->op == Token::question)
        return makeTerm (op->op, { readCpp (op->operands[0]), readOperand (op->operands[1]), readOperand (op->operands[2]) });

    std::vector<Element> elements (1);
    flatten (operand, false, elements);
    size_t position = 0;
    return group (elements, position, 0);
}

CppText::Comparison::Term CppText::Comparison::group (std::vector<Element>& elements, size_t& position, int minPrecedence)
{
    auto& element = elements[position++];
    auto left = std::move (element.operand);

    for (auto prefix = element.prefixes.rbegin(); prefix != element.prefixes.rend(); ++prefix)
        left = *prefix == Token::logicalNot && ! left.isTruth ? makeTerm (Token::equals, { left, makeZero (left.type) }) : makeTerm (*prefix, { left });

    while (position < elements.size() && getPrecedence (elements[position].op) > minPrecedence)
    {
        const auto op = elements[position].op;
        auto right = group (elements, position, getPrecedence (op));
        left = makeTerm (op, { std::move (left), std::move (right) });
    }

    return left;
}

/** With the type that C++ gives it. */
CppText::Comparison::Term CppText::Comparison::makeTerm (Token op, std::vector<Term> parts)
{
    Term term;
    term.op = op;
    term.isTruth = isComparison (op) || isLogical (op) || op == Token::logicalNot;
    term.isConstant = std::all_of (parts.begin(), parts.end(), [] (const auto& part) { return part.isConstant; });
    term.isOpen = true;

    if (term.isTruth || op == Token::modulo || op == Token::intType)
        term.type = Types::Integer;
    else if (op == Token::floatType || op == Token::doubleType)
        term.type = op == Token::floatType ? Types::Float : Types::Double;
    else if (parts.size() == 1)
        term.type = parts[0].type;
    else
        term.type = Types::isNumber (parts[parts.size() - 2].type) ? getCommonType (parts[parts.size() - 2].type, parts.back().type) : parts[parts.size() - 2].type;

    term.parts = std::move (parts);
    return term;
}

CppText::Comparison::Term CppText::Comparison::makeZero (Types::TypeId type)
{
    Term zero;
    zero.type = type;
    zero.isTruth = zero.isConstant = true;
    zero.text = type == Types::Float ? "0.0f" : type == Types::Double ? "0.0" : "0";
    return zero;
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
            Term argument;
            argument.type = part->type;
            argument.isOpen = owner.operators.contains (part->node);
            text << convert (argument, part->replacement, type);
            hasNewType = true;
        }
        else
        {
            text << part->replacement;
        }
    }

    return text + juce::String (juce::CharPointer_UTF8 (written), juce::CharPointer_UTF8 (range.end));
}

juce::String CppText::Comparison::convert (const Term& term, const juce::String& text, Types::TypeId type)
{
    if (! Types::isNumber (term.type) || term.type == type)
        return text;

    // A number becomes another number: 2 becomes 2.0f
    if (term.parts.empty() && text.trimCharactersAtStart ("-").containsOnly ("0123456789.f") && type != Types::Integer && (term.type == Types::Float || ! text.startsWithChar ('0') || text.length() == 1))
        return term.type == Types::Integer ? text + (type == Types::Float ? ".0f" : ".0") : text.trimCharactersAtEnd ("f");

    const auto isPrefix = term.parts.size() == 1;
    return "(" + Types::getTypeName (type) + ")" + (term.isOpen && ! isPrefix ? "(" + text + ")" : text);
}

/** How strongly the language binds it: equal ones group from the right. */
static int getOwnPrecedence (Token t)
{
    return isLogical (t) ? 1 : isComparison (t) ? 2 : t == Token::plus ? 3 : t == Token::minus ? 4 : 5;
}

/** It would take what follows as well. */
template <typename Term>
static bool endsWithNot (const Term& term)      { return term.op == Token::logicalNot || (! term.parts.empty() && endsWithNot (term.parts.back())); }

juce::String CppText::Comparison::writeOperand (const Term& parent, int index)
{
    const auto& term = parent.parts[(size_t) index];
    const auto text = write (term);
    const auto isLeft = index == 0;

    if (term.parts.empty())
        return term.isOpen ? "(" + text + ")" : text;

    if (isLeft && endsWithNot (term))
        return "(" + text + ")";

    if (term.parts.size() != 2)
        return text;

    const auto own = getOwnPrecedence (term.op) - getOwnPrecedence (parent.op), cpp = getPrecedence (term.op) - getPrecedence (parent.op);
    const auto isOnlyRounded = isLeft && term.op == parent.op && term.type == parent.type && (term.op == Token::plus || term.op == Token::times || isLogical (term.op));
    return ! isOnlyRounded && (isLeft ? own <= 0 || cpp < 0 : own < 0 || cpp <= 0) ? "(" + text + ")" : text;
}

juce::String CppText::Comparison::writeTruth (const Term& term)
{
    if (term.isTruth)
        return write (term);

    return write (makeTerm (Token::notEquals, { term, makeZero (term.type) }));
}

/** What C++ reads, for the language. */
juce::String CppText::Comparison::write (const Term& term)
{
    const auto& parts = term.parts;

    if (parts.empty())
        return term.text;

    if (term.op == Token::question)
        return (parts[0].type == Types::Integer ? write (parts[0]) : writeTruth (parts[0])) + " ? " + write (parts[1]) + " : " + convert (parts[2], write (parts[2]), term.type);

    if (parts.size() == 1)
    {
        const auto& operand = parts[0];
        const auto text = write (operand);
        const auto inBrackets = operand.parts.size() > 1 || (operand.isOpen && operand.parts.empty()) || text.startsWithChar ('-') ? "(" + text + ")" : text;

        return term.op == Token::minus || term.op == Token::logicalNot ? getText (term.op) + inBrackets : "(" + juce::String (getText (term.op)) + ")" + inBrackets;
    }

    auto left = writeOperand (term, 0), right = writeOperand (term, 1);
    const auto type = term.op == Token::modulo ? Types::Integer : getCommonType (parts[0].type, parts[1].type);

    if (isLogical (term.op))
    {
        left = parts[0].isTruth ? left : writeTruth (parts[0]);
        right = parts[1].isTruth ? right : writeTruth (parts[1]);
    }
    else if (Types::isNumber (parts[0].type) && Types::isNumber (parts[1].type))
    {
        // The left side decides the type of a comparison, and that of constants; else the right one does.
        if (isComparison (term.op) || term.op == Token::modulo || (parts[0].isConstant && parts[1].isConstant))
            left = convert (parts[0], left, type);

        if (! isComparison (term.op))
            right = convert (parts[1], right, type);
    }

    return left + " " + getText (term.op) + " " + right;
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
