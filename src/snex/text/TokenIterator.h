#pragma once

#include "snex/text/CodeLocation.h"
#include "snex/text/Token.h"
#include "snex/types/TypedValue.h"

namespace snex::jit::ParserHelpers
{

/** Reads a program token by token. Whatever is no token is an error at its place.

    A copy looks ahead: the original stays where it is until advanceToPositionOf(). */
class TokenIterator
{
public:
    /** Starts on the first token behind a place. */
    explicit TokenIterator (const CodeLocation&);
    virtual ~TokenIterator() = default;

    /** Goes on to the next token. */
    void skip();

    /** Goes on when the current token is of that kind, and throws otherwise. */
    void match (Token expected);

    /** Goes on when the current token is of that kind, and tells whether it was. */
    bool matchIf (Token);

    juce::Identifier parseIdentifier();

    /** Reads a number with an optional minus: a float, a double or an int, as it is written. */
    TypedValue parseLiteral();

    void advanceToPositionOf (const TokenIterator& copy);

    [[noreturn]] void throwError (const juce::String& message) const       { location.throwError (message); }

    /** Something other than a token was expected. */
    [[noreturn]] void throwTokenMismatch (const juce::String& expected) const;

    /** Where the text ends that was read until now, without the blanks and comments before the current token. */
    const char* getEndOfPreviousToken() const noexcept      { return endOfPrevious; }

    CodeLocation location;              /**< of the current token */
    Token currentType = Token::eof;

    /** The type that was read last. */
    TypeDescriptor currentTypeInfo;

protected:
    /** Stands for one expression, statement or type within another one. Code that is nested too deeply is refused:
        whoever walks through it later would run out of stack. */
    class Nesting
    {
    public:
        explicit Nesting (TokenIterator&);
        ~Nesting()      { --tokens.depth; }

    private:
        TokenIterator& tokens;

        JUCE_DECLARE_NON_COPYABLE (Nesting)
    };

    /** Makes one ">" of ">>", when only the first one is wanted. */
    void splitRightShift()              { currentType = Token::greaterThan; }

private:
    void skipWhitespaceAndComments();
    Token readNextToken();
    Token readName();
    void readNumber();
    bool readFloat();
    bool readHexadecimal();
    void readInteger();

    const char* p;                      // behind the current token
    const char* endOfPrevious = nullptr;
    juce::String currentName;
    TypedValue currentLiteral;          // void for a text
    int depth = 0;
};

} // namespace snex::jit::ParserHelpers
