/*
 * Reads expressions by recursive descent: a level reads its left side from the level that binds
 * tighter, and if one of its operators follows, parseRightSide reads the rest and builds the node.
 * This grouping differs from that of C++ in places, so when C++ text is wanted, the source ranges
 * of the operands are noted and brackets are added where they are needed. Two members carry state
 * between the methods: outerOperator tells parseRightSide and parseNotOperator how the operand
 * just read is held together, and currentSymbol takes a name from the reference to the call behind
 * it.
 */
#include "snex/nodes/Access.h"
#include "snex/nodes/FunctionCall.h"
#include "snex/nodes/Immediate.h"
#include "snex/parse/BlockParser.h"
#include "snex/parse/SymbolParser.h"

namespace snex::jit
{

namespace
{

// Decides two things: whether parseLogicOperation reads a right side at its own level, and whether
// parseRightSide builds a Compare or a BinaryOp.
bool isComparison (Token t) noexcept
{
    return t == Token::equals || t == Token::notEquals || t == Token::lessThan || t == Token::lessThanOrEqual
           || t == Token::greaterThan || t == Token::greaterThanOrEqual;
}

/** Whether C++ would join the left side with something else than all of the right one. */
bool needsBracketsInCpp (Token op, Token outerOperatorOfRight) noexcept
{
    // Token::eof means a single operand or one in brackets, which nothing can tear apart. A chain
    // of only && or only || gives the same result however it is grouped.
    if (outerOperatorOfRight == Token::eof || (op == outerOperatorOfRight && (op == Token::logicalAnd || op == Token::logicalOr)))
        return false;

    // Equal precedence needs brackets too, since C++ groups these operators from the left: 10 - 4
    // - 3 is read here as 10 - (4 - 3), which is 9, but C++ without brackets would get 3.
    return CppText::getPrecedence (outerOperatorOfRight) <= CppText::getPrecedence (op);
}

} // namespace

BlockParser::Expression BlockParser::parseTernaryOperator()
{
    const Nesting nesting (*this);
    const auto* const start = location.location.getAddress();
    auto result = parseNotOperator();

    // The text of the condition has to be taken before matchIf goes past the question mark,
    // because getTextFrom ends at the token read last.
    if (const auto conditionText = getTextFrom (start); matchIf (Token::question))
    {
        const auto condition = result;
        const auto* const startOfTrue = location.location.getAddress();
        // Both values are read as full expressions, so they can hold further conditions: a ? b : c
        // ? d : e is read as a ? b : (c ? d : e).
        const auto trueValue = parseTernaryOperator();
        const auto trueText = getTextFrom (startOfTrue);
        match (Token::colon);
        const auto* const startOfFalse = location.location.getAddress();
        const auto falseValue = parseTernaryOperator();
        result = new Operations::TernaryOp (location, condition, trueValue, falseValue);

        if (compiler.cppText != nullptr)
            compiler.cppText->setOperands (*result, Token::question, { { condition, conditionText }, { trueValue, trueText }, { falseValue, getTextFrom (startOfFalse) } });
    }

    // Done for each expression that comes through here, with or without a question mark. Callers
    // that start at parseNotOperator have to add theirs on their own, as parseIf does.
    if (compiler.cppText != nullptr)
        compiler.cppText->addExpression ({ result, getTextFrom (start) });

    return result;
}

BlockParser::Expression BlockParser::parseNotOperator()
{
    if (! matchIf (Token::logicalNot))
        return parseLogicOperation();

    const auto* const start = location.location.getAddress();
    // The operator takes in the whole logic operation behind it, not just the next operand: !a ==
    // b is read as !(a == b), and !a && b as !(a && b).
    auto operand = parseLogicOperation();

    // C++ would apply the ! to the first operand only. A single operand or one in brackets has
    // left Token::eof and needs nothing more.
    if (compiler.cppText != nullptr && outerOperator != Token::eof)
        compiler.cppText->addBrackets (getTextFrom (start));

    // With its brackets the operand holds together, so the operators inside it must not count for
    // what stands around the !.
    outerOperator = Token::eof;
    return notePrefix (new Operations::LogicalNot (location, operand), Token::logicalNot, operand, start);
}

BlockParser::Expression BlockParser::parseLogicOperation()
{
    const Nesting nesting (*this);
    const auto* const start = location.location.getAddress();
    auto left = parseSum();

    // The right side of a comparison is a sum, so comparisons don't chain: in a < b < c the second
    // < is left to the caller.
    if (isComparison (currentType))
        left = parseRightSide (left, start, &BlockParser::parseSum);

    // && and || share one level, so the first of them takes all the rest as its right side: 0 && 1
    // || 1 is 0 && (1 || 1), which is 0. C++ would get 1, so parseRightSide adds brackets to the
    // text.
    return currentType == Token::logicalAnd || currentType == Token::logicalOr ? parseRightSide (left, start, &BlockParser::parseLogicOperation) : left;
}

BlockParser::Expression BlockParser::parseSum()
{
    const Nesting nesting (*this);
    const auto* const start = location.location.getAddress();
    auto left = parseDifference();
    // A sum is made of differences, so + binds less than -: 10 - 4 + 3 is (10 - 4) + 3, and 2 + 10
    // - 4 is 2 + (10 - 4).
    return currentType == Token::plus ? parseRightSide (left, start, &BlockParser::parseSum) : left;
}

BlockParser::Expression BlockParser::parseDifference()
{
    const Nesting nesting (*this);
    const auto* const start = location.location.getAddress();
    auto left = parseProduct();
    return currentType == Token::minus ? parseRightSide (left, start, &BlockParser::parseDifference) : left;
}

BlockParser::Expression BlockParser::parseProduct()
{
    const Nesting nesting (*this);
    const auto* const start = location.location.getAddress();
    auto left = parseFactor();
    // Whatever was read inside the factor, such as an index or the arguments of a call, has left
    // its operators here. Seen from outside, a factor is one operand, so they are forgotten before
    // the next operator is looked at.
    outerOperator = Token::eof;

    for (const auto op : { Token::bitwiseAnd, Token::bitwiseOr, Token::bitwiseXor, Token::leftShift, Token::rightShift })
        if (currentType == op)
            throwError ("There is no " + juce::String (getText (op)) + " for bits: write x % 8 for x & 7, and x * 8 for x << 3");

    // Grouped from the right like the levels above: 8 / 4 * 2 is 8 / (4 * 2), which is 1.
    return currentType == Token::modulo || currentType == Token::times || currentType == Token::divide
             ? parseRightSide (left, start, &BlockParser::parseProduct) : left;
}

BlockParser::Expression BlockParser::parseRightSide (Expression left, const char* startOfLeft, Expression (BlockParser::*parse)())
{
    // The operator and the text of the left side have to be taken before skip, which changes both
    // the current token and the end of the previous one.
    const auto op = currentType;
    const auto leftText = getTextFrom (startOfLeft);
    skip();
    const auto* const startOfRight = location.location.getAddress();
    // The method passed in sets the grouping: a level that passes itself takes the rest of its
    // chain to the right.
    auto right = (this->*parse)();

    Expression result;

    if (isComparison (op))
        result = new Operations::Compare (location, left, right, op);
    else
        result = new Operations::BinaryOp (location, left, right, op);

    if (auto* const cpp = compiler.cppText)
    {
        const auto rightText = getTextFrom (startOfRight);
        cpp->setOperands (*result, op, { { left, leftText }, { right, rightText } });

        // outerOperator still belongs to the right side here. It may only be set to the operator
        // of this node afterwards.
        if (needsBracketsInCpp (op, outerOperator))
            cpp->addBrackets (rightText);
    }

    outerOperator = op;
    return result;
}

/** An operator before its only operand, which has just been read. */
BlockParser::Expression BlockParser::notePrefix (Expression result, Token op, Expression operand, const char* startOfOperand)
{
    if (compiler.cppText != nullptr)
        compiler.cppText->setOperands (*result, op, { { operand, getTextFrom (startOfOperand) } });

    return result;
}

BlockParser::Expression BlockParser::parseFactor()
{
    const Nesting nesting (*this);

    switch (currentType)
    {
        case Token::openParen:
            return parseCastOrBrackets();

        case Token::minusMinus:
        case Token::plusPlus:
        case Token::minus:
        case Token::identifier:
        case Token::literal:
            return parseUnary();

        case Token::trueKeyword:
        case Token::falseKeyword:
        {
            // Truth values are plain integers, 1 and 0. The token has to be looked at before skip.
            const auto value = currentType == Token::trueKeyword ? 1 : 0;
            skip();
            return new Operations::Immediate (location, TypedValue (value));
        }

        case Token::logicalNot:
            // Also reached in the middle of an expression, where the ! takes in as much as at the
            // beginning: a + !b == c is a + !(b == c).
            return parseNotOperator();

        case Token::floatType:
        case Token::doubleType:
        case Token::intType:
            throwError ("Can't cast like this: write (" + juce::String (getText (currentType)) + ")x");

        case Token::boolType:
            throwError ("There is no bool: write int");

        default:
            throwError ("Parsing error");
    }
}

BlockParser::Expression BlockParser::parseCastOrBrackets()
{
    match (Token::openParen);

    // A type behind the bracket makes it a cast; anything else is an expression in brackets.
    if (! matchIfType())
    {
        auto expression = parseTernaryOperator();

        // Names no expression, so it has to follow directly on parseTernaryOperator, which has
        // just added the one that is meant.
        if (compiler.cppText != nullptr)
            compiler.cppText->setInBrackets();

        match (Token::closeParen);
        return expression;
    }

    // A copy, because the operand can hold another cast, as in (int)(float)x, which overwrites
    // currentTypeInfo.
    const auto target = currentTypeInfo;

    if (! Types::isNumber (target.typeId))
        throwError ("Can't cast to " + target.toString());

    match (Token::closeParen);
    const auto* const start = location.location.getAddress();
    // A cast applies to the next factor only: (int)a * b is ((int)a) * b.
    auto operand = parseFactor();
    return notePrefix (new Operations::Cast (location, operand, target.typeId), CppText::getKeyword (target.typeId), operand, start);
}

BlockParser::Expression BlockParser::parseUnary()
{
    if (const auto op = currentType; matchIf (Token::plusPlus) || matchIf (Token::minusMinus))
    {
        // The operand of a prefix operator is a name alone. Members, elements and calls are read
        // only in the branch for names below.
        auto operand = parseReference();
        return new Operations::Increment (location, operand, op == Token::minusMinus, true);
    }

    if (currentType == Token::identifier)
    {
        auto expression = parsePostfixChain (parseReference());

        if (const auto op = currentType; matchIf (Token::plusPlus) || matchIf (Token::minusMinus))
            return new Operations::Increment (location, expression, op == Token::minusMinus, false);

        return expression;
    }

    if (currentType == Token::minus)
    {
        // A copy of the iterator looks one token ahead while this parser stays at the minus.
        // Before a literal the minus is left for parseLiteral, so -4 becomes one Immediate, while
        // -x becomes a Negation of x.
        auto afterMinus = static_cast<const TokenIterator&> (*this);
        afterMinus.skip();

        if (afterMinus.currentType != Token::literal)
        {
            skip();
            const auto* const start = location.location.getAddress();
            auto operand = parseFactor();
            return notePrefix (new Operations::Negation (location, operand), Token::minus, operand, start);
        }
    }

    const auto value = parseLiteral();
    return new Operations::Immediate (location, value);
}

//==============================================================================
BlockParser::Expression BlockParser::parseReference()
{
    // parseCall takes the function's name from currentSymbol, so a name that is read has to be
    // left there.
    currentSymbol = SymbolParser (*this, compiler.handler).lookUpSymbol (false);
    return new Operations::VariableReference (location, currentSymbol);
}

/** The meaning of a member depends on the object before it, so nothing is looked up here. */
BlockParser::Expression BlockParser::parseMemberName()
{
    currentSymbol = { NamespacedIdentifier (parseIdentifier()), TypeDescriptor() };
    return new Operations::VariableReference (location, currentSymbol);
}

BlockParser::Expression BlockParser::parsePostfixChain (Expression expression)
{
    const Nesting nesting (*this);

    for (;;)
    {
        // Runs of members and of indices take turns until neither follows: for a.b[1].c the first
        // round reads .b and [1], the second reads .c and stops.
        while (matchIf (Token::dot))
        {
            auto member = parseMemberName();
            expression = new Operations::DotOperator (location, expression, member);
        }

        if (currentType != Token::openBracket)
            break;

        while (matchIf (Token::openBracket))
        {
            auto index = parseTernaryOperator();
            match (Token::closeBracket);
            expression = new Operations::Subscript (location, expression, index);
        }
    }

    return parseCall (expression);
}

BlockParser::Expression BlockParser::parseCall (Expression expression)
{
    // Copied before the arguments are read, since each name in them replaces currentSymbol.
    auto function = currentSymbol;
    std::vector<TemplateParameter> templateParameters;
    auto* dot = dynamic_cast<Operations::DotOperator*> (expression.get());

    // Only behind a member of a container type does < open template arguments. Everywhere else it
    // stays a comparison for parseLogicOperation.
    if (dot != nullptr && dot->getExpression (0)->getType().as<VariadicTypeBase>() != nullptr)
    {
        templateParameters = parseTemplateArguments();
        resolveVariadicFunction (*dot->getExpression (0), templateParameters, function);
    }

    // Ends the mutual recursion with parsePostfixChain: without a bracket there is no call, and
    // the chain is complete.
    if (currentType != Token::openParen)
        return expression;

    while (matchIf (Token::openParen))
    {
        // A function of a built-in object has a full name of its own, and works on no object.
        if (dot != nullptr)
        {
            const auto* const object = dynamic_cast<Operations::SymbolStatement*> (dot->getChild (0));

            if (object != nullptr && compiler.handler.isStaticClassSymbol (object->getSymbol().id))
            {
                // With such an object M, M.f (x) becomes a call of M::f, and the expression before
                // the bracket is dropped.
                function = { object->getSymbol().id.getChildId (function.id.id), TypeDescriptor() };
                expression = nullptr;
            }
        }

        juce::ReferenceCountedObjectPtr<Operations::FunctionCall> call (new Operations::FunctionCall (location, expression, function, templateParameters));

        while (currentType != Token::closeParen && currentType != Token::eof)
        {
            call->addStatement (parseTernaryOperator().get());
            matchIf (Token::comma);
        }

        match (Token::closeParen);
        expression = call.get();
        // The object belongs to the first call only; a second pair of brackets works on the result
        // of the first.
        dot = nullptr;
    }

    // What a call returns can be followed by members, indices and further calls, so the chain
    // starts again with the call as its first part.
    return parsePostfixChain (expression);
}

std::vector<TemplateParameter> BlockParser::parseTemplateArguments()
{
    std::vector<TemplateParameter> parameters;

    if (! matchIf (Token::lessThan))
        return parameters;

    // Needs no check for the end of the text: each round reads a literal or a type, or throws.
    while (currentType != Token::greaterThan)
    {
        if (currentType == Token::literal)
        {
            const auto value = parseLiteral();

            if (value.getType() != Types::Integer)
                throwError ("Can't use non-integers as template argument");

            // A number goes in with an empty type, a type with the number 0: <float, 4> gives {
            // float, 0 } and { empty, 4 }.
            parameters.push_back ({ {}, value.toInt() });
        }
        else if (matchIfType())
        {
            parameters.push_back ({ currentTypeInfo, 0 });
        }
        else
        {
            throwError (juce::String ("Invalid template parameter: ") + getText (currentType));
        }

        matchIf (Token::comma);
    }

    skip();
    return parameters;
}

/** Functions of containers are found here already, since what they return depends on their template arguments. */
void BlockParser::resolveVariadicFunction (Operations::Expression& calledOn, const std::vector<TemplateParameter>& parameters, SymbolRecord& function)
{
    // The caller has checked that the object has such a type; without that, the pointer would be
    // null here.
    const auto& type = *calledOn.getType().as<VariadicTypeBase>();

    // Each candidate is a copy, so a return type set on it for this call stays out of the list of
    // the type. The first one with the right name is taken.
    for (auto candidate : type.description->functions)
    {
        if (candidate.id.id != function.id.id)
            continue;

        // Without a function that works out the return type, the declared one is used as it is.
        if (candidate.inliner != nullptr && candidate.inliner->returnTypeInliner != nullptr)
        {
            ReturnTypeInlineData data (candidate);
            data.templateParameters = parameters;
            data.object = &calledOn;

            if (const auto result = candidate.inliner->process (data); result.failed())
                throwError (result.getErrorMessage());
        }

        function = { candidate.id, candidate.returnType };
        return;
    }

    // An unknown name is no error at this point: it gets an id below that of the container and an
    // empty type.
    function = { type.description->variadicId.getChildId (function.id.id), TypeDescriptor() };
}

} // namespace snex::jit
