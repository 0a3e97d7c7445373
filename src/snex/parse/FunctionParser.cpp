/*
 * Reads the body of a function into a tree. The first token of a statement picks its reader, and
 * blocks, branches and loops come back to the same choice for what they contain, each in a scope
 * with an id of its own that is entered before its contents are read. Expressions are left to the
 * base class; definitions and assignments add the writing of a value. When the list is finished,
 * the end of the tree is completed with return statements.
 */
#include "snex/nodes/Assignment.h"
#include "snex/nodes/ControlFlow.h"
#include "snex/nodes/Definitions.h"
#include "snex/nodes/Function.h"
#include "snex/parse/BlockParser.h"
#include "snex/parse/SymbolParser.h"

namespace snex::jit
{

namespace
{

/** The operator that a compound assignment applies, Token::assign for a plain one, or Token::eof for anything else. */
Token getAssignmentType (Token t) noexcept
{
    switch (t)
    {
        case Token::assign:         return Token::assign;
        case Token::plusEquals:     return Token::plus;
        case Token::minusEquals:    return Token::minus;
        case Token::timesEquals:    return Token::times;
        case Token::divideEquals:   return Token::divide;
        case Token::moduloEquals:   return Token::modulo;
        default:                    return Token::eof;
    }
}

} // namespace

BlockParser::Statement FunctionParser::parseStatement()
{
    const Nesting nesting (*this);

    // Constants leave no node behind, so the loop goes on to the statement after them and that one
    // is returned: "static const int N = 4; return N;" gives the return statement.
    while (matchIf (Token::staticKeyword))
    {
        // Looks at the token itself, since the type, which takes the const with it, is read only
        // afterwards.
        if (currentType != Token::constKeyword)
            throwError ("There are no static variables in functions: write it above the function, without static");

        if (! matchIfType())
            throwError ("Expected type");

        if (currentTypeInfo.isComplex())
            throwError ("Can't define static const complex types");

        parseStaticConstant();
    }

    if (matchIf (Token::openBrace))
    {
        // parseStatementBlock expects the opening brace to be read already.
        auto block = parseStatementBlock (makeScopeId());
        matchIf (Token::semicolon);
        return block;
    }

    switch (currentType)
    {
        case Token::ifKeyword:          return parseIf();
        case Token::returnKeyword:      return parseReturn();
        case Token::breakKeyword:
        case Token::continueKeyword:    return parseBreakOrContinue();
        case Token::forKeyword:         return parseLoop();
        default:                        break;
    }

    // All keywords have been dealt with, so a type can only begin a definition.
    return matchIfType() ? parseDefinition() : parseExpressionStatement();
}

BlockParser::Statement FunctionParser::parseIf()
{
    match (Token::ifKeyword);
    const auto start = location;

    match (Token::openParen);
    const auto* const startOfCondition = location.location.getAddress();
    // Starts below the level of the question mark, so a condition with ? has to stand in brackets
    // of its own. This also goes past parseTernaryOperator, which is why the expression is added
    // here.
    const auto condition = parseNotOperator();

    if (compiler.cppText != nullptr)
        compiler.cppText->addExpression ({ condition, getTextFrom (startOfCondition), true });

    match (Token::closeParen);

    const auto trueBranch = parseBranch();
    // An else goes to the nearest if, because an inner parseIf sees it first: in if (a) if (b) x;
    // else y; it belongs to b.
    const auto falseBranch = matchIf (Token::elseKeyword) ? parseBranch() : nullptr;
    return new Operations::IfStatement (start, condition, trueBranch, falseBranch);
}

/** Variables of a branch exist only there, also without braces: behind it, nobody knows whether the program has come that way. */
BlockParser::Statement FunctionParser::parseBranch()
{
    if (currentType == Token::openBrace)
        return parseStatement();

    // The id has to be made before the scope is entered, since it is built below the current one.
    const auto scopeId = makeScopeId();
    const NamespaceHandler::ScopedNamespace inside (compiler.handler, scopeId);
    const auto statement = parseStatement();
    const auto* const assignment = dynamic_cast<Operations::Assignment*> (statement.get());

    // Only definitions need a block around them: if (a) int x = 1; gets one, while if (a) x = 1;
    // is returned bare. The block takes the same id under which the variable was named.
    if (assignment != nullptr ? ! assignment->isFirstAssignment : dynamic_cast<Operations::ComplexTypeDefinition*> (statement.get()) == nullptr)
        return statement;

    juce::ReferenceCountedObjectPtr<Operations::StatementBlock> block (new Operations::StatementBlock (statement->location, scopeId));
    block->addStatement (statement.get());
    return block;
}

BlockParser::Statement FunctionParser::parseReturn()
{
    match (Token::returnKeyword);
    const auto start = location;
    // A plain "return;" has no value, and the node then holds null.
    const auto value = currentType == Token::semicolon ? nullptr : parseTernaryOperator();

    // The return type of the function goes along with the value, so this parser needs a scope that
    // lies in a function.
    if (compiler.cppText != nullptr && value != nullptr)
        compiler.cppText->addReturn (value, scope.getFunctionScope()->function.data.returnType.typeId);

    match (Token::semicolon);
    return new Operations::ReturnStatement (start, value);
}

BlockParser::Statement FunctionParser::parseBreakOrContinue()
{
    const auto isBreak = currentType == Token::breakKeyword;
    skip();
    Statement statement (new Operations::ControlFlowStatement (location, isBreak));
    match (Token::semicolon);
    return statement;
}

BlockParser::Statement FunctionParser::parseLoop()
{
    match (Token::forKeyword);
    const auto start = location;
    match (Token::openParen);

    if (! matchIfType())
        throwTokenMismatch ("Type");

    // A copy, because a cast in the container expression would overwrite currentTypeInfo.
    const auto type = currentTypeInfo;
    const auto name = parseIdentifier();

    if (currentType == Token::assign)
        throwError ("Loops can't count: write for (auto& s : samples), which goes through all elements of a span or a block");

    match (Token::colon);
    // Read before the scope of the loop is entered and the iterator is added, so the container
    // can't refer to the iterator.
    const auto container = parseTernaryOperator();
    match (Token::closeParen);

    // The iterator lives in the namespace of the body.
    const auto scopeId = makeScopeId();
    const NamespaceHandler::ScopedNamespace inside (compiler.handler, scopeId);
    const SymbolRecord iterator (scopeId.getChildId (name), type);
    compiler.handler.addSymbol (iterator.id, TypeDescriptor(), SymbolKind::Variable);

    juce::ReferenceCountedObjectPtr<Operations::StatementBlock> body;

    if (matchIf (Token::openBrace))
    {
        // The block gets the id that is already entered, so the iterator and the variables of the
        // body share one namespace.
        body = parseStatementBlock (scopeId);
    }
    else
    {
        // A single statement gets a block too, so that a loop has one in either case.
        body = new Operations::StatementBlock (location, scopeId);
        body->addStatement (parseStatement().get());
    }

    juce::ReferenceCountedObjectPtr<Operations::Loop> loop (new Operations::Loop (start, iterator, container, body));
    // Has to wait until the loop holds its complete body.
    loop->findChanges();
    return loop;
}

BlockParser::Statement FunctionParser::parseDefinition()
{
    if (currentTypeInfo.isComplex())
        return parseComplexTypeDefinition();

    if (currentTypeInfo.isVoid())
        throwError ("Can't resolve symbol type");

    // The new variable is known only behind its first value.
    const auto symbol = parseNewSymbol (SymbolKind::None);
    Expression target (new Operations::VariableReference (location, symbol, true));
    matchFirstValue (symbol);
    const auto value = parseTernaryOperator();
    // From here on the name is known. In "int x = x + 1;" the x on the right has been looked up
    // before.
    compiler.handler.addSymbol (symbol.id, symbol.type, SymbolKind::Variable);

    if (compiler.cppText != nullptr)
        compiler.cppText->addWrite (target, value);

    Statement definition (new Operations::Assignment (location, target, Token::assign, value, true));
    matchEndOfDefinition();
    return definition;
}

BlockParser::Statement FunctionParser::parseExpressionStatement()
{
    const auto* const startOfTarget = location.location.getAddress();
    // The target is read like any other expression; only the token behind it shows whether
    // something is assigned to it.
    const auto expression = parseTernaryOperator();
    const auto targetText = getTextFrom (startOfTarget);
    Statement statement (expression.get());

    if (const auto type = getAssignmentType (currentType); type != Token::eof)
    {
        skip();
        const auto* const start = location.location.getAddress();
        // An assignment is a statement and not an expression, so the value can't hold another one:
        // a = b = c; stops at the second =.
        const auto value = parseTernaryOperator();
        const Expression assignment (new Operations::Assignment (location, expression, type, value, false));
        statement = assignment.get();

        if (auto* const cpp = compiler.cppText)
        {
            // A plain assignment writes its value as it stands. For x += 2 the written value is
            // the result of the operator, so the assignment node itself stands for it and gets
            // operands and a text below.
            cpp->addWrite (expression, type == Token::assign ? value : assignment);

            if (type != Token::assign)
            {
                cpp->setOperands (*assignment, type, { { value, getTextFrom (start) }, { expression, targetText } });
                cpp->addExpression ({ assignment, getTextFrom (startOfTarget) });
            }
        }
    }

    match (Token::semicolon);
    return statement;
}

juce::ReferenceCountedObjectPtr<Operations::StatementBlock> FunctionParser::parseStatementBlock (const NamespacedIdentifier& scopeId)
{
    const NamespaceHandler::ScopedNamespace inside (compiler.handler, scopeId);
    juce::ReferenceCountedObjectPtr<Operations::StatementBlock> block (new Operations::StatementBlock (location, scopeId));

    // Also stops at the end of the text, so that a missing brace is reported by the match behind
    // the loop.
    while (currentType != Token::eof && currentType != Token::closeBrace)
    {
        parseUsingDeclarations();
        block->addStatement (parseStatement().get());
    }

    match (Token::closeBrace);
    return block;
}

NamespacedIdentifier FunctionParser::makeScopeId() const
{
    // Depends on the current place and namespace, so it has to be called before the new scope is
    // entered.
    return makeAnonymousScopeId (location, compiler.handler.getCurrentId(), compiler.handler);
}

/** Lets every path end in a return statement. One without a value is an error later, if the function returns one. */
void FunctionParser::finaliseSyntaxTree (Operations::SyntaxTree& tree)
{
    Operations::Statement* last = &tree;

    // Goes down through nested blocks to the statement that runs last. The result can be null,
    // which the casts below pass on as null.
    while (last != nullptr && (last == &tree || dynamic_cast<Operations::StatementBlock*> (last) != nullptr))
        last = last->getChild (last->getNumChildren() - 1);

    if (dynamic_cast<Operations::ReturnStatement*> (last) != nullptr)
        return;

    auto* const branches = dynamic_cast<Operations::IfStatement*> (last);

    const auto returnsNothing = scope.getFunctionScope()->function.data.returnType.isVoid();

    // Without an if at the end, one return behind everything is enough. The same goes for an if
    // without else in a function that returns nothing, since both ways meet behind it.
    if (branches == nullptr || (returnsNothing && branches->getFalseBranch() == nullptr))
    {
        tree.addStatement (new Operations::ReturnStatement (location));
        return;
    }

    // Here the function returns a value, but the program could pass by the if without reaching a
    // return.
    if (branches->getFalseBranch() == nullptr)
        branches->throwError ("Not all paths return a value");

    // Child 1 is the branch for true, child 2 the one for false. In if (a) x = 1; else return; the
    // first is put into a new block with a return behind it, and the second stays as it is.
    for (const auto index : { 1, 2 })
    {
        // Holds on to the branch while the new block takes its place in the if, so that it can be
        // added to that block afterwards.
        const Statement branch (branches->getChild (index));

        if (alwaysReturns (*branch))
            continue;

        auto* block = dynamic_cast<Operations::StatementBlock*> (branch.get());

        if (block == nullptr)
        {
            block = new Operations::StatementBlock (branch->location, makeScopeId());
            branches->replaceChildStatement (index, block);
            block->addStatement (branch.get());
        }

        block->addStatement (new Operations::ReturnStatement (location));
    }
}

} // namespace snex::jit
