#pragma once

#include "scripting/engine/lang/CodeLocation.h"
#include "scripting/engine/lang/TokenTypes.h"

namespace orva::script
{

/** Reads a script token by token. Whatever is no token is an Error at its place. */
class TokenIterator
{
public:
    /** Starts on the first token. */
    TokenIterator (const juce::String& code, const juce::String& externalFile);

    /** Goes on to the next token. */
    void skip();

    /** Goes on when the current token is of that type, and throws otherwise. */
    void match (TokenType expected);

    /** Goes on when the current token is of that type, and tells whether it was. */
    bool matchIf (TokenType expected);

    bool isFollowedBy (TokenType expected) const    { auto next = *this; next.skip(); return next.currentType == expected; }

    /** The text of the current token, as it stands in the script. */
    juce::String getTokenText() const           { return { juce::CharPointer_UTF8 (start + location.position), juce::CharPointer_UTF8 (p) }; }

    [[noreturn]] void throwError (const juce::String& message) const    { location.throwError (message); }

    CodeLocation location;              /**< of the current token */
    TokenType currentType = TokenTypes::eof;

    /** The name or the literal. Other tokens leave the last one here. */
    juce::var currentValue;

    /** The text of the last documentation comment, until someone takes it. */
    juce::String lastComment;

private:
    void skipWhitespaceAndComments();
    void readBlockComment();
    TokenType readToken();
    TokenType readName();
    bool readNumber();
    bool readHexadecimal();
    bool readFloat();
    void readOctal();
    void readDecimal();
    void readText (char quote);
    juce::juce_wchar readEscape();
    bool matchText (const char* text) noexcept;

    const char* const start;
    const char* p;
};

} // namespace orva::script
