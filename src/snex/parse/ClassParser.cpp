/*
 * Reads a program outside of its function bodies and builds a tree from it: namespaces, structs,
 * constants, member variables and the heads of functions. The next word decides which reader takes
 * over, and the contents of a namespace or struct are read inside a ScopedNamespace, so that their
 * names stand below the enclosing id. Of a function only the parameters are read; the place of its
 * body is kept before the body is skipped.
 */
#include "snex/nodes/Assignment.h"
#include "snex/nodes/Definitions.h"
#include "snex/nodes/Function.h"
#include "snex/nodes/Immediate.h"
#include "snex/parse/BlockParser.h"
#include "snex/parse/SymbolParser.h"
#include "snex/parse/UnknownNames.h"
#include "snex/runtime/CppText.h"

namespace snex::jit
{

BlockParser::Statement NewClassParser::parseStatement()
{
    const Nesting nesting (*this);

    if (matchIf (Token::namespaceKeyword))
        return parseNamespace();

    if (matchIf (Token::structKeyword))
        return parseStruct();

    if (currentType == Token::usingKeyword)
    {
        parseUsingDeclarations();
        // The declarations leave nothing to run, but callers add what they get to a list, so they
        // need a node.
        return new Operations::Noop (location);
    }

    if (matchIf (Token::staticKeyword))
    {
        if (! matchIfType())
            throwError ("Expected type");

        // matchIfType has read the const together with the type, so this can only be asked behind
        // it.
        if (! currentTypeInfo.isConst)
            throwError ("Can't define non-const static variables");

        parseStaticConstant();
        return new Operations::Noop (location);
    }

    if (matchIfType())
        return currentTypeInfo.isComplex() ? parseComplexTypeDefinition() : parseVariableOrFunction();

    if (currentType == Token::boolType)
        throwError ("There is no bool: write int");

    if (currentType == Token::classKeyword)
        throwError ("There is no class: write struct");

    if (currentType == Token::identifier)
        if (const auto message = getMessageForCppName (NamespacedIdentifier (parseIdentifier())); message.isNotEmpty())
            throwError (message);

    throwError ("Can't parse statement");
}

BlockParser::Statement NewClassParser::parseNamespace()
{
    const NamespaceHandler::ScopedNamespace inside (compiler.handler, parseIdentifier());
    match (Token::openBrace);
    // Made after the namespace is entered, so that the block carries the inner id.
    juce::ReferenceCountedObjectPtr<Operations::StatementBlock> block (new Operations::StatementBlock (location, compiler.handler.getCurrentId()));

    while (currentType != Token::eof && currentType != Token::closeBrace)
        block->addStatement (parseStatement().get());

    match (Token::closeBrace);
    return block;
}

BlockParser::Statement NewClassParser::parseStruct()
{
    auto& handler = compiler.handler;
    const auto id = SymbolParser (*this, handler).parseNamespacedIdentifier();
    juce::ReferenceCountedObjectPtr<StructType> type (new StructType (id));

    if (handler.isNameTaken (id))
        throwError (id.toString() + " is already defined");

    // The struct has its name before its body is read, and only after the check for a taken name,
    // so a second struct of that id changes nothing.
    handler.addSymbol (id, TypeDescriptor (type.get(), false, true), SymbolKind::Struct);
    handler.registerComplexType (type.get());

    Statement body;

    {
        const NamespaceHandler::ScopedNamespace inside (handler, id);
        body = parseStatementList().get();
    }

    match (Token::semicolon);
    return new Operations::ClassStatement (location, *type, body);
}

BlockParser::Statement NewClassParser::parseVariableOrFunction()
{
    // Only the token behind the name tells a variable from a function, so both begin as a variable
    // and parseFunction changes the kind.
    const auto symbol = parseNewSymbol (SymbolKind::Variable);

    if (currentType == Token::openParen)
        return parseFunction();

    // Asked only after functions have gone their way, since those may return void.
    if (symbol.type.isVoid())
        throwError ("Can't use auto on member variables");

    Expression target (new Operations::VariableReference (location, symbol, true));
    matchFirstValue (symbol);

    if (currentType == Token::identifier)
        throwError ("The first value of " + symbol.id.id + " has to be written as a number: functions can change it");

    // Takes a literal, not an expression: "int a = 4;" becomes an Immediate of 4.
    Expression value (new Operations::Immediate (location, parseLiteral()));
    matchEndOfDefinition();

    if (compiler.cppText != nullptr)
        compiler.cppText->addWrite (target, value);

    return new Operations::Assignment (target->location, target, Token::assign, value, true);
}

BlockParser::Statement NewClassParser::parseFunction()
{
    auto& handler = compiler.handler;
    // A copy, because each parameter read below becomes the symbol read last.
    const auto symbol = currentSymbol;
    match (Token::openParen);

    if (auto* const entry = handler.findSymbolEntry (symbol.id))
        entry->kind = SymbolKind::Function;
    else
        throwError ("Can't find function");

    juce::ReferenceCountedObjectPtr<Operations::Function> function (new Operations::Function (location));
    function->data.id = symbol.id;
    function->data.returnType = symbol.type;

    {
        // Parameters get ids below that of the function, so two functions can use the same names.
        const NamespaceHandler::ScopedNamespace inside (handler, symbol.id);

        while (currentType != Token::closeParen && currentType != Token::eof)
        {
            if (! matchIfType())
                throwTokenMismatch ("Type");

            if (currentTypeInfo.isVoid())
                throwError ("Can't resolve symbol type");

            function->data.args.push_back (parseNewSymbol (SymbolKind::Variable));
            matchIf (Token::comma);
        }
    }

    if (constexpr size_t maxNumArguments = 12; function->data.args.size() > maxNumArguments)
        throwError ("A function can't have more than 12 parameters");

    match (Token::closeParen);
    // The current token is the opening brace here. This has to be kept before skipBody moves on.
    function->code = location;
    skipBody();
    matchIf (Token::semicolon);
    return function;
}

void NewClassParser::skipBody()
{
    match (Token::openBrace);

    // The first brace is already read, so counting starts at 1. For "{ a { b } }" the depth goes
    // 1, 2, 1, 0. The loop still skips the brace that brings it to 0, so the token behind the body
    // is the current one afterwards.
    int depth = 1;

    for (; depth > 0 && currentType != Token::eof; skip())
        depth += currentType == Token::openBrace ? 1 : currentType == Token::closeBrace ? -1 : 0;

    // Stored programs run without it.
    if (depth > 0 && compiler.cppText != nullptr)
        compiler.cppText->addRemark (location, "the last } is missing");
}

} // namespace snex::jit
