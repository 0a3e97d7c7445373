/*
 * Finds where a program computes something else than C++ would with the same text, and writes a
 * replacement for it. CppText has gathered expressions, operators with their casts, writes and
 * returns during the compile. Comparison goes through the expressions from the inside out:
 * compare() collects the results inside the present one, reads it with readOwn and readCpp, and
 * stores a Result that the expressions around it build on. getDifferences() then picks the
 * outermost results worth telling, and findDifferences() merges them with the remarks by line.
 */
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

/** Reads each expression twice: as the language does, which is what the compiler has told, and as C++ would. Where the two compute something
    else, it writes what C++ reads in such a way that the language reads it, too. What stands in brackets is looked at before what is around
    it. */
class CppText::Comparison
{
public:
    explicit Comparison (const CppText&);

    std::vector<CompilerWarning> getDifferences() const;

private:
    /** Precision is lost where the language makes a float of a double and C++ goes on with a double. It is told if a double comes out in the end. */
    enum class Difference { none, precision, value };

    /** The type and value of an expression, as far as they are known. */
    struct Result
    {
        const Expression* node;
        Range text;
        size_t firstInner;              // the index of the first expression that stands in it
        // The whole text of the expression, with what is better inside it already put in.
        juce::String replacement;
        Types::TypeId type;             // to C++
        bool isTruth, isConstant;
        Difference difference;
        // 0 can mean none, because an outer expression is stored after those in it and so has at
        // least index 1.
        size_t outer = 0;               // the index of the expression that takes the value as its own, or 0
        bool hasOpenCall = false;
    };

    /** An operand, and what stands before it. */
    struct Element
    {
        // Stays eof in the first element, which has no operator between operands before it.
        Token op = Token::eof;
        std::vector<Token> prefixes;
        CppExpression operand;
    };

    const Operator* findOperator (const Operand&) const;
    const Result* findResult (const Expression*) const;
    void compare (const Operand&);
    void compareAssignment (const Operator&, Result&);
    void compareValue (const Operand&, Result&);
    bool isTold (size_t index) const;

    CppExpression readOperand (const Operand&);
    CppExpression readOwn (const Operand&, bool isInside = true);
    CppExpression readCpp (const Operand&, bool isInside = true);
    void flatten (const Operand&, bool isInside, std::vector<Element>&);
    static CppExpression group (std::vector<Element>&, size_t& position, int minPrecedence);

    std::vector<const Result*> getInner (Range) const;
    Types::TypeId findArgumentType (const FunctionCall&, Range) const;
    juce::String splice (Range, const FunctionCall*);

    static Difference compareTypes (Types::TypeId own, Types::TypeId cpp);

    const CppText& owner;
    // What is inside an expression stands directly before it here, so compare() and
    // getDifferences() can jump over it by firstInner.
    std::vector<Result> results;
    std::vector<size_t> inner;          // of the present expression: those that stand directly in it, the last one first
    std::set<juce::String> flags;       // variables that are never anything but 0 or 1
    std::unordered_map<const Expression*, Types::TypeId> targets;       // what the values of statements and arguments become
    Difference ofArguments = Difference::none;      // they were converted to what the function takes
    // Set for a second reading by readOwn that leaves out the casts to float, see compareValue.
    bool ignoresPrecision = false;
    bool hasOpenCall = false;           // the present expression has a call whose function isn't chosen, so nobody knows its types
};

//==============================================================================
/** A whole 0 or 1 in the text. */
static bool isTruthValue (const Expression& e)
{
    const auto* const number = dynamic_cast<const Immediate*> (&e);
    return number != nullptr && number->value.getType() == Types::Integer && juce::isPositiveAndBelow (number->value.toInt(), 2);
}

static juce::String getVariableName (const Expression& e)
{
    if (const auto* const dot = dynamic_cast<const DotOperator*> (&e))
        return dot->getMember().symbol.id.toString();

    const auto* const reference = dynamic_cast<const VariableReference*> (&e);
    return reference != nullptr ? reference->symbol.id.toString() : juce::String();
}

static bool isConstant (const Expression& e)
{
    // The object has to be named directly and must not be of a complex type, so a member of a
    // struct isn't a constant by this rule.
    if (const auto* const dot = dynamic_cast<const DotOperator*> (&e))
        return dynamic_cast<const VariableReference*> (dot->getChild (0)) != nullptr && ! dot->getObject().getType().isComplex();

    // A built-in function is constant if its arguments are. One without arguments is left to the
    // test at the end.
    if (const auto* const call = dynamic_cast<const FunctionCall*> (&e); call != nullptr && ! call->function.isCompiled && call->getNumArguments() > 0)
    {
        auto hasOnlyConstants = true;

        for (int i = 0; i < call->getNumArguments(); ++i)
            hasOnlyConstants = hasOnlyConstants && isConstant (call->getArgument (i));

        return hasOnlyConstants;
    }

    const auto* const reference = dynamic_cast<const VariableReference*> (&e);
    return e.isConstExpr() || (reference != nullptr && reference->variable == nullptr);
}

/** The compiler has stopped at an error before it chose the function. */
static bool isOpen (const FunctionCall& call)
{
    return (int) call.function.args.size() != call.getNumArguments() || call.function.returnType.typeId == Types::Dynamic;
}

/** Whether only rounding differs when the operand of a comparison is cast. */
static bool isOnlyRounded (const Expression& operand, Types::TypeId type, bool isCompared)
{
    const auto* const number = dynamic_cast<const Immediate*> (&operand);
    // Casting 0.1 to float only rounds it, and a literal 2.0 cast to int is still 2. A literal 2.5
    // would become 2, so that cast matters and the answer is false.
    return isCompared && (type == Types::Float || (number != nullptr && number->value.toDouble() == number->value.toInt()));
}

CppText::Comparison::Comparison (const CppText& o) : owner (o)
{
    // A flag is a local variable whose recorded writes all give 0 or 1. With `a = x > 1` and `a =
    // 0` the name stays a flag; a further `a = 2` puts it into `others` and so takes it out. This
    // goes by name, so variables of the same name share their fate.
    std::set<juce::String> defined, others;

    for (const auto& [target, value] : owner.writes)
    {
        const auto found = owner.operators.find (value.get());
        const auto op = found != owner.operators.end() ? found->second.op : Token::eof;
        const auto isTruth = isTruthValue (*value) || CppExpression::isComparison (op);
        const auto name = getVariableName (*target);
        // A compound assignment is recorded as the value itself. What becomes the target's type is
        // then its operand 0, the right-hand side.
        targets[dynamic_cast<const Assignment*> (value.get()) != nullptr ? found->second.operands[0].node.get() : value.get()] = target->getType().typeId;
        const auto* const definition = dynamic_cast<const VariableReference*> (target.get());

        if (definition != nullptr && definition->isLocalDefinition)
            defined.insert (name);

        // Through the reference the variable can be written under another name, so nothing is
        // known about its later values.
        if (target->getType().isRef)
            others.insert (getVariableName (*value));

        if (! isTruth)
            others.insert (name);
    }

    // The first value of a parameter is unknown.
    std::set_difference (defined.begin(), defined.end(), others.begin(), others.end(), std::inserter (flags, flags.end()));

    for (const auto& [value, type] : owner.returns)
        targets[value.get()] = type;

    for (const auto& expression : owner.expressions)
        compare (expression);
}

// Goes from the last result to the first, which meets an expression before those in it, and
// reverses the list at the end to get the order of the program.
std::vector<CompilerWarning> CppText::Comparison::getDifferences() const
{
    std::vector<CompilerWarning> differences;

    for (auto i = results.size(); i > 0; --i)
    {
        if (! isTold (i - 1))
            continue;

        const auto& result = results[i - 1];
        const auto text = result.text;
        // The loop's own decrement follows. Example: result 4 with firstInner 2 is told, i becomes
        // 3 and then 2, so index 1 is next, while 2 and 3 are skipped.
        i = result.firstInner + 1;             // the replacement has what is in it
        const auto& program = result.node->location.program;
        const auto* const start = program.getCharPointer().getAddress();
        CodeLocation place (program);
        place.moveTo (text.start);

        const auto onOneLine = [] (const juce::String& s) { return juce::StringArray::fromTokens (s, " \t\r\n", {}).joinIntoString (" "); };
        const auto before = onOneLine (juce::String (juce::CharPointer_UTF8 (text.start), juce::CharPointer_UTF8 (text.end))), after = onOneLine (result.replacement);

        // Such as arithmetic with a float4, which C++ doesn't have
        if (before == after)
            continue;

        // The test of text.start comes first because there is no character to read before the
        // beginning of the program.
        const auto runsTogether = text.start > start && juce::CharacterFunctions::isLetterOrDigit (text.start[-1]);         // "return!x"
        differences.push_back ({ place.getLineNumber(), "write " + after + " to get what C++ makes of " + before,
                                 { (int) (text.start - start), (int) (text.end - start) }, (runsTogether ? " " : "") + result.replacement });
    }

    std::reverse (differences.begin(), differences.end());
    return differences;
}

// A difference in value is told in any case. A loss of precision is followed outward until it is
// clear what becomes of it. A target decides by its type: in a float the additional digits are
// gone and nothing is told, in a double they stay. Without a target, a whole number on the way
// ends the search with no, and an outermost value that isn't whole is told.
bool CppText::Comparison::isTold (size_t index) const
{
    if (results[index].difference != Difference::precision)
        return results[index].difference == Difference::value;

    for (;; index = results[index].outer)
    {
        if (const auto target = targets.find (results[index].node); target != targets.end())
            return target->second == Types::Double;

        if (results[index].type == Types::Integer || results[index].outer == 0)
            return results[index].type != Types::Integer;
    }
}

//==============================================================================
const CppText::Operator* CppText::Comparison::findOperator (const Operand& o) const
{
    const auto found = owner.operators.find (o.node.get());
    return found != owner.operators.end() ? &found->second : nullptr;
}

// Looks only among the direct parts of the present expression. The pointer goes into `results`, so
// it holds until compare() appends the next result, which is its last step.
const CppText::Comparison::Result* CppText::Comparison::findResult (const Expression* node) const
{
    const auto found = std::find_if (inner.begin(), inner.end(), [&] (auto i) { return results[i].node == node; });
    return found != inner.end() ? &results[*found] : nullptr;
}

void CppText::Comparison::compare (const Operand& expression)
{
    inner.clear();
    // splice() raises this while the texts below are put together, so it has to start afresh for
    // each expression.
    ofArguments = Difference::none;
    auto first = results.size();

    // Walks back over the results whose text lies in this expression and jumps over what each of
    // them contains. If results 0 and 1 stand inside result 2, whose firstInner is 0, an
    // expression around 2 gets inner = { 2 } and first = 0. Without any parts, first is the index
    // of the expression itself. This needs the inner expressions to be compared before the outer
    // ones.
    while (first > 0 && results[first - 1].text.start >= expression.text.start && results[first - 1].text.end <= expression.text.end)
    {
        inner.push_back (first - 1);
        first = results[first - 1].firstInner;
    }

    hasOpenCall = std::any_of (inner.begin(), inner.end(), [this] (auto i) { return results[i].hasOpenCall; });
    const auto* const op = findOperator (expression);
    const auto text = splice (expression.text, dynamic_cast<const FunctionCall*> (expression.node.get()));
    Result result { expression.node.get(), expression.text, first, text, expression.node->getType().typeId, false, false, Difference::none };

    if (op != nullptr && dynamic_cast<const Assignment*> (expression.node.get()) != nullptr)
        compareAssignment (*op, result);
    else
        compareValue (expression, result);

    // The types in here are unknown, so nothing is told, and the mark spreads to the expressions
    // around this one through their inner results.
    if (hasOpenCall)
    {
        result.difference = Difference::none;
        result.hasOpenCall = true;
    }

    results.push_back (result);
}

// Int against double changes the value; float against double costs digits only. The order of the
// enum matters, as std::max picks the graver difference elsewhere.
CppText::Comparison::Difference CppText::Comparison::compareTypes (Types::TypeId own, Types::TypeId cpp)
{
    return own == cpp ? Difference::none : own == Types::Integer || cpp == Types::Integer ? Difference::value : Difference::precision;
}

/** The value becomes what the target is before it is used, which matters if that is a whole number. */
void CppText::Comparison::compareAssignment (const Operator& op, Result& result)
{
    // Operand 0 is the value and operand 1 the target, the reverse of how they stand in the text.
    const auto value = readOperand (op.operands[0]), target = readOperand (op.operands[1]);
    const auto* const number = dynamic_cast<const Immediate*> (op.operands[0].node.get());
    const auto isWhole = value.type == Types::Integer || (number != nullptr && number->value.toDouble() == number->value.toInt());

    const auto isWholeTarget = target.type == Types::Integer;

    // Example: with int i = 4, `i *= 0.5` takes the 0.5 as 0 and gives 0, while C++ gives 2. A
    // literal such as 2.0 loses nothing as a whole number, so it needs no change. For modulo both
    // sides have to be whole to need none, as % in C++ takes whole numbers only.
    if (! Types::isNumber (value.type) || ! Types::isNumber (target.type) || (op.op == Token::modulo ? isWholeTarget && isWhole : ! isWholeTarget || isWhole))
        return;

    // The long form has the target on both sides, so the operator works before the value is
    // converted for storing.
    result.difference = Difference::value;
    result.replacement = target.text + " = " + CppExpression::apply (op.op, { target, value }).write();
}

void CppText::Comparison::compareValue (const Operand& expression, Result& result)
{
    const auto* const node = expression.node.get();
    const auto ownType = node->getType().typeId;
    // Has to come before ofArguments is used below, because reading the operands splices their
    // texts and may raise it.
    const auto cpp = readCpp (expression, false);

    result.type = cpp.type;
    result.isTruth = cpp.isTruth;
    result.isConstant = cpp.isConstant;
    result.difference = ofArguments;

    const auto better = expression.isCondition && cpp.type != Types::Integer ? cpp.asTruth().write() : cpp.write();
    // When the texts differ in nothing but brackets and spaces, the types are not compared below;
    // the comparison of meanings covers another grouping.
    const auto withoutBrackets = [] (const juce::String& text) { return text.removeCharacters (" ()\t\r\n"); };

    // Another type inside may need something outside, too
    if (withoutBrackets (better) != withoutBrackets (result.replacement))
    {
        result.difference = std::max (result.difference, compareTypes (ownType, cpp.type));

        for (const auto i : inner)
            result.difference = std::max (result.difference, compareTypes (results[i].node->getType().typeId, results[i].type));
    }

    if (const auto meaning = cpp.getMeaning(); readOwn (expression, false).getMeaning() != meaning)
    {
        const juce::ScopedValueSetter<bool> ignoring (ignoresPrecision, true);
        // The second reading leaves out the casts to float. If the meanings still differ, it is
        // about the value; if they agree now, only rounding separated them.
        result.difference = std::max (result.difference, readOwn (expression, false).getMeaning() != meaning ? Difference::value : Difference::precision);
    }

    if (owner.misfits.contains (node) && cpp.type != ownType)
        result.difference = Difference::value;

    // Without a difference the text stays as splice() has made it, so improvements further inside
    // are kept.
    if (result.difference != Difference::none)
        result.replacement = better;

    const auto* const op = findOperator (expression);

    // An expression in brackets, or a part of ?:, hands its value on, so isTold() has to follow it
    // outward. Arguments of a call without brackets of their own keep 0. results.size() is the
    // index this expression gets when compare() appends it.
    for (const auto i : inner)
        if (owner.inBrackets.contains (results[i].node) || (op != nullptr && op->op == Token::question))
            results[i].outer = results.size();
}

//==============================================================================
CppExpression CppText::Comparison::readOperand (const Operand& operand)
{
    // Takes the operand as one closed term. If it was compared before, its type comes from that
    // result, so a type that C++ sees differently spreads outward. Otherwise the type that the
    // compiler gave the node holds.
    const auto& node = *operand.node;
    const auto* const result = findResult (&node);
    CppExpression term;
    term.type = result != nullptr ? result->type : node.getType().typeId;
    const auto* const call = dynamic_cast<const FunctionCall*> (&node);
    hasOpenCall = hasOpenCall || (call != nullptr && isOpen (*call));
    term.text = splice (operand.text, call);

    // Math.max gives what it gets
    if (call != nullptr && result == nullptr && call->getNumArguments() > 0 && term.type == call->getArgument (0).getType().typeId)
        if (const auto type = findArgumentType (*call, operand.text); type != Types::Dynamic)
            term.type = type;

    term.place = operand.text.start;
    // True for an operator with no brackets around it.
    term.isOpen = findOperator (operand) != nullptr && ! owner.inBrackets.contains (&node);
    term.isConstant = isConstant (node) || (result != nullptr && result->isConstant);
    term.isTruth = (result != nullptr && result->isTruth) || flags.contains (getVariableName (node)) || isTruthValue (node);
    return term;
}

/** The expression as our compiler has read it. */
CppExpression CppText::Comparison::readOwn (const Operand& operand, bool isInside)
{
    const auto* const op = findOperator (operand);

    // isInside is false for the expression that is being compared: it may stand in brackets itself
    // and still has to be opened up. Further in, brackets and parts already compared end the
    // reading.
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

        // The casts that the compiler made become part of the term, so they show when it is
        // compared with the C++ reading, which lacks them. Left out are casts to float while
        // ignoresPrecision is set, and those that merely round an operand of a comparison.
        if (const auto cast = op->casts.find (i); cast != op->casts.end() && ! (ignoresPrecision && cast->second == Types::Float)
                                                                               && ! isOnlyRounded (*part.node, cast->second, CppExpression::isComparison (op->op)))
            read = CppExpression::apply (getKeyword (cast->second), { read });
        else if ((CppExpression::isLogical (op->op) || op->op == Token::logicalNot) && ! read.isTruth)
            read = CppExpression::apply (Token::bitwiseAnd, { read });      // only one bit of it counts

        term.operands.push_back (std::move (read));
    }

    return op->hasOtherValue ? CppExpression::apply (Token::eof, { term }) : term;
}

// Lays the tree out as the row of operands and operators that stands in the text, without the
// compiler's grouping. If `!a == b` was read as !(a == b), the row is a with the prefix !, then ==
// b, and group() makes (!a) == b of it. Brackets and ?: stay whole. The list needs one element to
// begin with, since prefixes and operands go into the last one.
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
    // A ?: isn't laid out as a row. Its condition is grouped anew as C++ would do it, and its two
    // values are read as closed terms.
    if (const auto* const op = findOperator (operand); ! isInside && op != nullptr && op->op == Token::question)
        return CppExpression::apply (op->op, { readCpp (op->operands[0]), readOperand (op->operands[1]), readOperand (op->operands[2]) });

    std::vector<Element> elements (1);
    flatten (operand, isInside, elements);
    size_t position = 0;
    return group (elements, position, 0);
}

// Builds a term from the row by precedence, beginning at `position`, which it moves behind what it
// has used. It takes operators that bind more tightly than minPrecedence. In a + b * c, the part
// after + begins at b and takes * c along; in a - b - c it stops at the second -, which gives (a -
// b) - c. The operands are moved out, so a row can be grouped once.
CppExpression CppText::Comparison::group (std::vector<Element>& elements, size_t& position, int minPrecedence)
{
    auto& element = elements[position++];
    auto left = std::move (element.operand);

    // The prefix next to the operand is applied first: for `-!x` the list is - and !, so ! comes
    // before -. Prefixes bind more tightly than any operator between operands.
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
/** The results of the present expression's parts, from left to right. */
std::vector<const CppText::Comparison::Result*> CppText::Comparison::getInner (Range range) const
{
    std::vector<const Result*> found;

    // `inner` has the last part first, so going backwards gives the order of the text, in which
    // splice() copies.
    for (auto i = inner.rbegin(); i != inner.rend(); ++i)
        if (const auto& result = results[*i]; result.text.start >= range.start && result.text.end <= range.end)
            found.push_back (&result);

    return found;
}

/** The type of the arguments of a built-in function when C++ gives one of them another type, or `Dynamic` when they keep theirs. */
Types::TypeId CppText::Comparison::findArgumentType (const FunctionCall& call, Range range) const
{
    const auto arguments = getInner (range);
    const auto isSame = [] (const auto* argument) { return argument->type == argument->node->getType().typeId; };

    // If the counts differ, the results can't be matched to the arguments, and the call is left
    // with its types.
    if (call.function.isCompiled || (int) arguments.size() != call.getNumArguments() || std::all_of (arguments.begin(), arguments.end(), isSame))
        return Types::Dynamic;

    return std::accumulate (arguments.begin(), arguments.end(), Types::Integer, [] (auto type, const auto* argument) { return getCommonType (type, argument->type); });
}

/** The text with all that is better inside. Functions take only the exact types, so arguments that get another one are cast. */
juce::String CppText::Comparison::splice (Range range, const FunctionCall* call)
{
    if (findResult (call) != nullptr)
        call = nullptr;         // it stands in brackets, where its arguments had their turn

    const auto parts = getInner (range);
    const auto commonType = call != nullptr ? findArgumentType (*call, range) : Types::Dynamic;
    auto numLeft = (int) parts.size();
    juce::String text;
    const auto* written = range.start;

    for (const auto* part : parts)
    {
        text << juce::String (juce::CharPointer_UTF8 (written), juce::CharPointer_UTF8 (part->text.start));
        written = part->text.end;
        // The arguments are the last parts of the text. With 3 parts and 2 arguments numLeft is 3,
        // 2 and 1 in turn, so the first part doesn't count as an argument.
        const auto isArgument = call != nullptr && numLeft-- <= call->getNumArguments();

        // The function takes the argument in its own type, whatever the call gives back, so
        // isTold() decides here and looks no further outward.
        if (isArgument && call->function.isCompiled)
            targets[part->node] = part->node->getType().typeId;

        const auto type = commonType != Types::Dynamic ? commonType : part->node->getType().typeId;

        if (isArgument && part->type != type && Types::isNumber (type))
        {
            CppExpression argument;
            argument.type = part->type;
            argument.text = part->replacement;
            argument.isOpen = owner.operators.contains (part->node);
            text << argument.writeAs (type);
            // The cast hides the other type from the expressions around, so the difference is kept
            // here for compareValue, which starts from it.
            ofArguments = std::max ({ ofArguments, part->difference, compareTypes (type, part->type) });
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
    // Being stable, the sort keeps differences before remarks within a line, and each kind in the
    // order it had.
    std::stable_sort (differences.begin(), differences.end(), [] (auto& a, auto& b) { return a.line < b.line; });
    return differences;
}

} // namespace snex::jit
