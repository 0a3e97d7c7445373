#pragma once

#include "snex/symbols/NamespaceHandler.h"
#include "snex/text/TokenIterator.h"
#include "snex/types/SymbolRecord.h"

namespace snex::jit
{

/** Reads a name with its namespaces, ahead of the parser that asks for it. */
class SymbolParser final : private ParserHelpers::TokenIterator
{
public:
    SymbolParser (TokenIterator& p, NamespaceHandler& h) : TokenIterator (p), parent (p), handler (h) {}

    /** A single name belongs to the current namespace. One with "::" is taken as it is written, from the root. */
    NamespacedIdentifier parseNamespacedIdentifier();

    /** Reads the name of something new that has the type which the parent has read last. */
    SymbolRecord parseNewSymbol (SymbolKind);

    /** Reads the name of a variable, a constant or a function. */
    SymbolRecord lookUpSymbol (bool mustHaveType);

private:
    NamespacedIdentifier readName();

    TokenIterator& parent;
    NamespaceHandler& handler;
};

/** Reads a type, if there is one, ahead of the parser that asks for it. */
class TypeParser final : private ParserHelpers::TokenIterator
{
public:
    TypeParser (TokenIterator& p, NamespaceHandler& h) : TokenIterator (p), parent (p), handler (h) {}

    /** When there is a type, the parent stands behind it and has it in `currentTypeInfo`. Otherwise nothing has happened. */
    bool matchType();

    /** Words before it that mean nothing here and are skipped, such as "inline". */
    const juce::StringArray& getSkippedWords() const noexcept       { return skippedWords; }

private:
    bool readType();
    bool readScalarType();
    bool readNamedType();
    ComplexType::Ptr readVariadicType (VariadicSubType::Ptr);
    ComplexType::Ptr parseBuiltInTemplate (Token);
    int readSize();

    TokenIterator& parent;
    NamespaceHandler& handler;
    juce::StringArray skippedWords;
};

} // namespace snex::jit
