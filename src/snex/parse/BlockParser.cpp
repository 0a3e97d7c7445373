#include "snex/parse/BlockParser.h"

#include "snex/nodes/Definitions.h"
#include "snex/parse/SymbolParser.h"

namespace snex::jit
{

BlockParser::BlockParser (BaseCompiler& c, BaseScope& s, const CodeLocation& start)
    : TokenIterator (start), compiler (c), scope (s)
{
}

juce::ReferenceCountedObjectPtr<Operations::SyntaxTree> BlockParser::parseStatementList()
{
    matchIf (Token::openBrace);
    juce::ReferenceCountedObjectPtr<Operations::SyntaxTree> tree (new Operations::SyntaxTree (location, compiler.handler.getCurrentId()));

    while (currentType != Token::eof && currentType != Token::closeBrace)
    {
        parseUsingDeclarations();
        tree->addStatement (parseStatement().get());
        parseUsingDeclarations();
    }

    finaliseSyntaxTree (*tree);
    matchIf (Token::closeBrace);
    return tree;
}

bool BlockParser::matchIfType()
{
    // Without these words the program computes the same in C++.
    static const juce::StringArray harmless { "inline", "constexpr", "signed", "register", "volatile", "mutable", "virtual", "explicit", "extern", "typename" };

    const auto start = location;
    TypeParser parser (*this, compiler.handler);

    if (! parser.matchType())
        return false;

    if (compiler.cppText != nullptr)
        for (const auto& word : parser.getSkippedWords())
            if (! harmless.contains (word))
                compiler.cppText->addRemark (start, word + " is skipped, and this is " + currentTypeInfo.toString() + ": leave it out");

    return true;
}

const SymbolRecord& BlockParser::parseNewSymbol (SymbolKind kind)
{
    currentSymbol = SymbolParser (*this, compiler.handler).parseNewSymbol (kind);
    return currentSymbol;
}

void BlockParser::matchFirstValue (const SymbolRecord& symbol)
{
    const auto name = symbol.id.id.toString(), type = Types::getTypeName (symbol.type.typeId);

    if (currentType == Token::semicolon && Types::isNumber (symbol.type.typeId))
        throwError (name + " needs a value: write " + type + " " + name + " = " + TypedValue (0).convertedTo (symbol.type.typeId).toSource());

    if (currentType == Token::openBracket)
        throwError ("There are no arrays: write span<" + type + ", 64> " + name);

    if (currentType == Token::comma)
        matchEndOfDefinition();

    match (Token::assign);
}

void BlockParser::matchEndOfDefinition()
{
    if (currentType == Token::comma)
        throwError ("Each variable needs a line of its own, with a type and a value");

    match (Token::semicolon);
}

//==============================================================================
void BlockParser::parseUsingDeclarations()
{
    while (matchIf (Token::usingKeyword))
        parseUsingDeclaration();
}

void BlockParser::parseUsingDeclaration()
{
    auto& handler = compiler.handler;

    if (matchIf (Token::namespaceKeyword))
    {
        auto path = handler.getCurrentId();

        do
            path.push (parseIdentifier());
        while (matchIf (Token::doubleColon));

        auto* const used = handler.findNamespace (path);

        if (used == nullptr)
            throwError ("Can't find namespace " + path.toString());

        handler.getCurrentNamespace()->usedNamespaces.push_back (used);
    }
    else
    {
        const auto alias = SymbolParser (*this, handler).parseNamespacedIdentifier();

        if (handler.isNameTaken (alias))
            throwError (alias.toString() + " is already defined");

        match (Token::assign);

        if (! matchIfType())
            throwError ("Expected type");

        // A type that has a name already keeps it: the alias stands for the same type.
        if (currentTypeInfo.isComplex() && currentTypeInfo.complexType->aliasId.isEmpty())
            currentTypeInfo.complexType->setAlias (alias);

        handler.addSymbol (alias, currentTypeInfo, SymbolKind::TypeAlias);
    }

    match (Token::semicolon);
}

void BlockParser::parseStaticConstant()
{
    const auto symbol = parseNewSymbol (SymbolKind::Constant).id;
    match (Token::assign);
    compiler.handler.getCurrentNamespace()->setConstantValue (symbol, parseConstExpression());
    match (Token::semicolon);
}

TypedValue BlockParser::parseConstExpression()
{
    const auto expression = parseTernaryOperator();

    if (expression->isConstExpr())
        return expression->getConstExprValue();

    const auto isVariable = [this] (Operations::Statement& s)
    {
        const auto* const reference = dynamic_cast<Operations::VariableReference*> (&s);
        return reference != nullptr && compiler.handler.getKindOfSymbol (reference->symbol.id) == SymbolKind::Variable;
    };

    if (expression->forEachRecursive (isVariable))
        throwError ("Can't assign static constant to a dynamic expression");

    juce::ReferenceCountedObjectPtr<Operations::SyntaxTree> tree (new Operations::SyntaxTree (location, compiler.handler.getCurrentId()));
    tree->addStatement (expression.get());

    for (const auto pass : { Pass::bindNames, Pass::optimise1, Pass::resolveSymbols, Pass::optimise2 })
    {
        const BaseCompiler::ScopedPass current (compiler, pass);

        if (isOptimisation (pass))
            compiler.runOptimizationLoop (scope, *tree->getChild (0), false);
        else
            tree->process (compiler, scope);
    }

    if (! tree->getChild (0)->isConstExpr())
        throwError ("Can't assign static constant to a dynamic expression");

    return tree->getExpression (0)->getConstExprValue();
}

InitialiserList::Ptr BlockParser::parseInitialiserList()
{
    const Nesting nesting (*this);
    InitialiserList::Ptr list (new InitialiserList());
    match (Token::openBrace);

    do
    {
        if (currentType == Token::openBrace)
            list->addChildList (*parseInitialiserList());
        else
            list->addImmediateValue (parseConstExpression());
    }
    while (matchIf (Token::comma));

    match (Token::closeBrace);
    return list;
}

BlockParser::Statement BlockParser::parseComplexTypeDefinition()
{
    auto& handler = compiler.handler;
    const auto type = currentTypeInfo;
    std::vector<NamespacedIdentifier> ids;

    do
        ids.push_back (handler.getCurrentId().getChildId (parseIdentifier()));
    while (matchIf (Token::comma));

    if (currentType == Token::openBracket)
        throwError ("There are no arrays: write span<" + type.toString() + ", 64> " + ids.back().id);

    juce::ReferenceCountedObjectPtr<Operations::ComplexTypeDefinition> definition (new Operations::ComplexTypeDefinition (location, ids, type));

    for (const auto& id : ids)
        handler.addSymbol (id, type, SymbolKind::Variable);

    if (matchIf (Token::assign))
    {
        if (currentType == Token::openBrace)
            definition->initValues = parseInitialiserList();
        else
            definition->addStatement (parseTernaryOperator().get());
    }

    match (Token::semicolon);
    return definition;
}

NamespacedIdentifier makeAnonymousScopeId (const CodeLocation& location, const NamespacedIdentifier& enclosing, NamespaceHandler& handler)
{
    return handler.makeUnique (enclosing.getChildId ("AnonymousScopeLine" + juce::String (location.getLineNumber())));
}

} // namespace snex::jit
