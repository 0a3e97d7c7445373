/*
 * Builds expression trees typed as C++ types them, compares them by meaning and writes them as
 * text for the language. apply() joins operands and derives type, truth and constancy from them.
 * getMeaning() flattens a tree into a sorted string, so that two groupings of the same program
 * text can be compared. write() descends through writeOperand() and writePrefix(), which place the
 * brackets, and convert(), which adds casts or rewrites literals. Trees are values: making a
 * condition of one builds a new tree around a copy.
 */
#include "snex/runtime/CppExpression.h"

namespace snex::jit
{

bool CppExpression::isComparison (Token t) noexcept
{
    return t == Token::equals || t == Token::notEquals || t == Token::lessThan || t == Token::lessThanOrEqual || t == Token::greaterThan || t == Token::greaterThanOrEqual;
}

// Needs at least one operand, because the type is read from the last one. Outside of truths,
// remainders and casts it is the common type of the last two: Integer and Float give Float. A lone
// operand counts as both, so a minus keeps its type.
CppExpression CppExpression::apply (Token op, std::vector<CppExpression> operands)
{
    CppExpression result;
    result.op = op;
    result.isOpen = true;
    result.isTruth = isComparison (op) || isLogical (op) || op == Token::logicalNot;
    result.isConstant = std::all_of (operands.begin(), operands.end(), [] (const auto& o) { return o.isConstant; });

    // Of "a ? b : c", the last two count.
    const auto last = operands.back().type, first = operands.size() == 1 ? last : operands[operands.size() - 2].type;

    result.type = result.isTruth || op == Token::modulo || op == Token::intType ? Types::Integer
                : op == Token::floatType ? Types::Float
                : op == Token::doubleType ? Types::Double : CppText::getCommonType (first, last);

    result.operands = std::move (operands);
    return result;
}

CppExpression CppExpression::makeZero (Types::TypeId type)
{
    CppExpression zero;
    zero.type = type;
    zero.isTruth = zero.isConstant = true;
    zero.text = type == Types::Float ? "0.0f" : type == Types::Double ? "0.0" : "0";
    return zero;
}

//==============================================================================
juce::String CppExpression::getMeaning() const
{
    juce::StringArray summands;
    collectMeanings (Token::plus, Token::minus, false, summands);
    summands.sort (false);
    return summands.joinIntoString (" ");
}

/** Lists what is added and taken away, and for each of these what it is multiplied with and divided by. Only whole numbers have to be divided in order. */
void CppExpression::collectMeanings (Token plus, Token minus, bool isInverted, juce::StringArray& meanings) const
{
    // The right side of a minus flips the signs in it: "a - (b - c)" lists b with "-" and c with
    // "+", just like "a - b + c". Divisions of whole numbers stay in one piece, because they
    // truncate: 3 / 2 * 2 is 2, but 3 * 2 / 2 is 3.
    if (operands.size() == 2 && (op == plus || op == minus) && ! (op == Token::divide && type == Types::Integer))
    {
        operands[0].collectMeanings (plus, minus, isInverted, meanings);
        operands[1].collectMeanings (plus, minus, isInverted != (op == minus), meanings);
        return;
    }

    juce::String meaning;

    // Each summand is taken apart once more, with times and divide in the roles of plus and minus.
    // In that pass this condition is false, which ends the recursion.
    if (plus == Token::plus)
    {
        juce::StringArray factors;
        collectMeanings (Token::times, Token::divide, false, factors);
        factors.sort (false);
        meaning = factors.joinIntoString ("*");
    }
    else if (operands.empty())
    {
        // Parts are told apart by their place, so both trees must be built over the same text in
        // memory. The same name at two places counts as two parts.
        meaning = juce::String::toHexString ((juce::pointer_sized_int) place);
    }
    else if (isLogical (op))
    {
        meaning = "(" + getMeaningOfLogical (op) + ")";
    }
    else
    {
        meaning << getText (op) << "(";

        for (const auto& operand : operands)
            meaning << operand.getMeaning() << ",";

        meaning << ")";
    }

    meanings.add ((isInverted ? "-" : "+") + meaning);
}

/** "a && (b && c)" is "(a && b) && c". */
juce::String CppExpression::getMeaningOfLogical (Token outer) const
{
    // Unlike summands these aren't sorted, since the left operand decides whether the right one is
    // evaluated.
    return op == outer ? operands[0].getMeaningOfLogical (outer) + getText (outer) + operands[1].getMeaningOfLogical (outer) : getMeaning();
}

//==============================================================================
/** How strongly the language binds an operator between two operands. Equal ones group from the right. */
static int getOwnPrecedence (Token t)
{
    return CppExpression::isLogical (t) ? 1 : CppExpression::isComparison (t) ? 2 : t == Token::plus ? 3 : t == Token::minus ? 4 : 5;
}

/** "!" takes all that follows. */
bool CppExpression::endsWithNot() const     { return op == Token::logicalNot || (! operands.empty() && operands.back().endsWithNot()); }

// `written` is the text of this expression, perhaps with brackets around it already. The check for
// "f" below keeps a variable of that name from being taken for a literal, so it gets a cast.
juce::String CppExpression::convert (const juce::String& written, Types::TypeId target) const
{
    if (! Types::isNumber (type) || type == target)
        return written;

    // 2 becomes 2.0f, and 0.5f becomes 0.5. A whole number with a 0 before it isn't decimal.
    if (const auto digits = written.trimCharactersAtStart ("-"); target != Types::Integer && operands.empty() && digits.containsOnly ("0123456789.f") && digits != "f"
                                                                 && (type == Types::Float || digits == "0" || ! digits.startsWithChar ('0')))
        return type == Types::Integer ? written + (target == Types::Float ? ".0f" : ".0") : written.trimCharactersAtEnd ("f");

    return "(" + Types::getTypeName (target) + ")" + (isOpen && operands.size() != 1 ? "(" + written + ")" : written);
}

juce::String CppExpression::writeOperand (size_t index) const
{
    const auto& operand = operands[index];
    const auto written = operand.write();
    const auto isLeft = index == 0;

    // Without brackets the language would read "(!a) && b" as !(a && b).
    if (operand.operands.empty() ? operand.isOpen : isLeft && operand.endsWithNot())
        return "(" + written + ")";

    if (operand.operands.size() != 2)
        return written;

    // "&&" and "||" group with what follows.
    if (isLogical (op) && isLogical (operand.op) && operand.op != op)
        return "(" + written + ")";

    // A positive difference means that the operand binds more strongly than this operator. The
    // language groups from the right and C++ from the left, so a left operand has to win in the
    // language and a right one in C++. "(a - b) - c" keeps its brackets because own is 0, "a - (b
    // - c)" because cpp is 0, and "a - b + c" needs none with own 1 and cpp 0.
    const auto own = getOwnPrecedence (operand.op) - getOwnPrecedence (op), cpp = CppText::getPrecedence (operand.op) - CppText::getPrecedence (op);
    const auto isOnlyRounded = isLeft && operand.op == op && operand.type == type && (op == Token::plus || op == Token::times || isLogical (op));
    return ! isOnlyRounded && (isLeft ? own <= 0 || cpp < 0 : own < 0 || cpp <= 0) ? "(" + written + ")" : written;
}

juce::String CppExpression::writePrefix() const
{
    const auto& operand = operands[0];
    const auto written = operand.write();
    // A minus right before another one would read as "--", so "-(-a)" keeps its brackets.
    const auto needsBrackets = operand.operands.size() > 1 || (operand.isOpen && operand.operands.empty()) || written.startsWithChar ('-');
    const juce::String prefix (getText (op));

    return (op == Token::minus || op == Token::logicalNot ? prefix : "(" + prefix + ")") + (needsBrackets ? "(" + written + ")" : written);
}

juce::String CppExpression::write() const
{
    if (operands.size() < 2)
        return operands.empty() ? text : writePrefix();

    if (op == Token::question)
    {
        const auto condition = operands[0].type == Types::Integer ? operands[0] : operands[0].asTruth();
        return condition.write() + " ? " + operands[1].write() + " : " + operands[2].writeAs (type);
    }

    // This calls itself just once, as both operands of the new node are truths. A whole number a
    // and a truth b give "a != 0 && b".
    if (isLogical (op) && ! (operands[0].isTruth && operands[1].isTruth))
        return apply (op, { operands[0].asTruth(), operands[1].asTruth() }).write();

    auto left = writeOperand (0), right = writeOperand (1);

    if (Types::isNumber (operands[0].type) && Types::isNumber (operands[1].type) && ! isLogical (op))
    {
        // The left side decides the type of a comparison, and that of constants; else the right one does.
        const auto common = op == Token::modulo ? Types::Integer : CppText::getCommonType (operands[0].type, operands[1].type);

        // With an int i and a double d, "i < d" becomes "(double)i < d" and "d + i" becomes "d +
        // (double)i", while "i + d" stays. Between constants either side is converted: "1 + 2.5"
        // becomes "1.0 + 2.5".
        if (isComparison (op) || op == Token::modulo || (operands[0].isConstant && operands[1].isConstant))
            left = operands[0].convert (left, common);

        if (! isComparison (op))
            right = operands[1].convert (right, common);
    }

    return left + " " + getText (op) + " " + right;
}

} // namespace snex::jit
