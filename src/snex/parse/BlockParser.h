#pragma once

#include "snex/nodes/Blocks.h"
#include "snex/nodes/Operators.h"
#include "snex/nodes/VariableReference.h"
#include "snex/runtime/CppText.h"
#include "snex/text/TokenIterator.h"

namespace snex::jit
{

/** Base of the parsers of classes and of functions: lists of statements, definitions and expressions. */
class BlockParser : public ParserHelpers::TokenIterator
{
public:
    /** Reads from a place on. Constants are worked out in the scope. */
    BlockParser (BaseCompiler&, BaseScope&, const CodeLocation&);

    /** Reads to the closing brace, or to the end. The opening one may be missing. */
    juce::ReferenceCountedObjectPtr<Operations::SyntaxTree> parseStatementList();

protected:
    using Statement = Operations::Statement::Ptr;
    using Expression = Operations::Expression::Ptr;

    virtual Statement parseStatement() = 0;

    /** Completes a finished list. */
    virtual void finaliseSyntaxTree (Operations::SyntaxTree&) {}

    /** Reads a type into `currentTypeInfo`, if there is one. */
    bool matchIfType();

    /** Reads the name of something that has the type read last, and makes it known in the current namespace. */
    const SymbolRecord& parseNewSymbol (SymbolKind);

    /** Goes on to the first value of a new variable of a simple type, which has to have one. */
    void matchFirstValue (const SymbolRecord&);

    void matchEndOfDefinition();

    /** Reads all declarations with "using" that stand here. */
    void parseUsingDeclarations();

    /** Reads "static const int N = 4;" behind the first word. */
    void parseStaticConstant();

    /** Reads names, and what they begin with, behind a complex type. */
    Statement parseComplexTypeDefinition();

    /** Reads an expression that has a value now. */
    TypedValue parseConstExpression();
    InitialiserList::Ptr parseInitialiserList();

    //==============================================================================
    // Expressions, from those that bind least to those that bind most. Operators of a level group from the right.
    Expression parseTernaryOperator();
    Expression parseNotOperator();
    Expression parseLogicOperation();
    Expression parseSum();
    Expression parseDifference();
    Expression parseProduct();
    Expression parseFactor();
    Expression parseUnary();

    /** The text from a place on that was read until now. */
    CppText::Range getTextFrom (const char* start) const noexcept    { return { start, getEndOfPreviousToken() }; }

    BaseCompiler& compiler;
    BaseScope& scope;

    /** The symbol that was read last. */
    SymbolRecord currentSymbol;

private:
    void parseUsingDeclaration();

    /** Reads the operator that stands here and what is behind it. */
    Expression parseRightSide (Expression left, const char* startOfLeft, Expression (BlockParser::*parse)());
    Expression notePrefix (Expression result, Token op, Expression operand, const char* startOfOperand);
    Expression parseCastOrBrackets();
    Expression parseReference();
    Expression parseMemberName();
    Expression parsePostfixChain (Expression);
    Expression parseCall (Expression);
    std::vector<TemplateParameter> parseTemplateArguments();
    void resolveVariadicFunction (Operations::Expression& calledOn, const std::vector<TemplateParameter>&, SymbolRecord& function);

    /** Of the expression read last: the operator that binds least, unless it stands in brackets. */
    Token outerOperator = Token::eof;
};

/** The id of a block that has no name: its line, and a number if the line has several. */
NamespacedIdentifier makeAnonymousScopeId (const CodeLocation&, const NamespacedIdentifier& enclosing, NamespaceHandler&);

/** Reads what stands outside of functions. Their bodies are only skipped. */
class NewClassParser final : public BlockParser
{
public:
    using BlockParser::BlockParser;

private:
    Statement parseStatement() override;
    Statement parseNamespace();
    Statement parseStruct();
    Statement parseVariableOrFunction();
    Statement parseFunction();
    void skipBody();
};

/** Reads the body of a function. */
class FunctionParser final : public BlockParser
{
public:
    using BlockParser::BlockParser;

private:
    Statement parseStatement() override;
    void finaliseSyntaxTree (Operations::SyntaxTree&) override;

    Statement parseIf();
    Statement parseBranch();
    Statement parseReturn();
    Statement parseBreakOrContinue();
    Statement parseLoop();
    Statement parseDefinition();
    Statement parseExpressionStatement();

    /** Reads a block behind its brace. */
    juce::ReferenceCountedObjectPtr<Operations::StatementBlock> parseStatementBlock (const NamespacedIdentifier& scopeId);

    NamespacedIdentifier makeScopeId() const;
};

} // namespace snex::jit
