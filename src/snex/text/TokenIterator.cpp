/*
 * Cuts program text into tokens, always holding one that is read but not yet consumed. skip()
 * passes blanks and comments, moves `location` to the next token and lets readNextToken() classify
 * it, which leaves `p` behind it. Names and numbers leave their content in currentName and
 * currentLiteral, which must be fetched before the next token overwrites them. Errors are thrown
 * at `location`, so it has to be moved before a token is read.
 */
#include "snex/text/TokenIterator.h"

#include <cstring>
#include "base/text/CharacterClass.h"

namespace snex::jit::ParserHelpers
{

namespace
{

bool isDecimalDigit (char c) noexcept       { return c >= '0' && c <= '9'; }
bool isBlank (char c) noexcept              { return c == ' ' || (c >= 9 && c <= 13); }
// Negative when the character is no hex digit. The cast keeps bytes above 127 from becoming
// negative character codes.
int getHexValue (char c) noexcept           { return juce::CharacterFunctions::getHexDigitValue ((juce::uint8) c); }

const char* skipDigits (const char* p) noexcept
{
    while (isDecimalDigit (*p))
        ++p;

    return p;
}

/** Never passes the end of the text, however broken its encoding is. */
const char* getNextCharacter (const char* p) noexcept
{
    // Continuation bytes in UTF-8 have the form 10xxxxxx. The final zero hasn't, so a character
    // that is cut off ends there. `p` itself must not stand on that zero.
    for (++p; (*p & 0xc0) == 0x80;)
        ++p;

    return p;
}

bool isPartOfName (const char* p, bool isFirst) noexcept
{
    // Decodes a whole character, which may take several bytes; hence readName() advances with
    // getNextCharacter() and not with ++p.
    const auto c = *juce::CharPointer_UTF8 (p);
    return c == '_' || (isFirst ? orva::CharacterClass::isLetter (c) : orva::CharacterClass::isLetterOrDigit (c));
}

} // namespace

//==============================================================================
TokenIterator::TokenIterator (const CodeLocation& start) : location (start), p (start.location.getAddress())
{
    skip();
}

void TokenIterator::skip()
{
    // Must be stored before the blanks are skipped, as match() reports a missing token here.
    endOfPrevious = p;
    skipWhitespaceAndComments();
    location.moveTo (p);
    currentType = readNextToken();
}

void TokenIterator::match (Token expected)
{
    if (currentType != expected)
    {
        // A semicolon is missing at the end of a line, not where the next one begins.
        CodeLocation place (location.program);
        place.moveTo (endOfPrevious);
        place.throwError ("Found " + getTokenName (currentType) + " when expecting " + getTokenName (expected));
    }

    skip();
}

bool TokenIterator::matchIf (Token expected)
{
    if (currentType != expected)
        return false;

    skip();
    return true;
}

juce::Identifier TokenIterator::parseIdentifier()
{
    // Copied first, since match() reads on and a following name would replace it.
    const auto name = currentName;
    match (Token::identifier);
    return name;
}

TypedValue TokenIterator::parseLiteral()
{
    const bool isNegative = matchIf (Token::minus);
    const auto value = currentLiteral;

    // Tested before match(), while `location` is still at the text. A void value is how
    // readNextToken() marks one.
    if (currentType == Token::literal && value.isVoid())
        throwError ("Can't use a text as a value");

    match (Token::literal);

    if (! isNegative)
        return value;

    switch (value.getType())
    {
        case Types::Float:      return TypedValue (-value.toFloat());
        case Types::Double:     return TypedValue (-value.toDouble());
        // Unsigned negation may wrap, signed may not. 2147483648 is stored as -2147483648, and its
        // negation gives the same bits, so the smallest int can be written.
        default:                return TypedValue ((int) (0u - (unsigned) value.toInt()));
    }
}

void TokenIterator::advanceToPositionOf (const TokenIterator& copy)
{
    // `depth` is left alone: it counts the Nesting objects alive on this iterator, not the text
    // that was read.
    location = copy.location;
    currentType = copy.currentType;
    currentName = copy.currentName;
    currentLiteral = copy.currentLiteral;
    p = copy.p;
    endOfPrevious = copy.endOfPrevious;
}

void TokenIterator::throwTokenMismatch (const juce::String& expected) const
{
    throwError ("Parsing error: Expected: " + expected + "Actual: " + getText (currentType));
}

TokenIterator::Nesting::Nesting (TokenIterator& t) : tokens (t)
{
    constexpr int maxDepth = 1000;

    // Throws before counting, because a constructor that throws gets no destructor call to take
    // the count back.
    if (tokens.depth >= maxDepth)
        tokens.throwError ("The code is nested too deeply");

    ++tokens.depth;
}

//==============================================================================
void TokenIterator::skipWhitespaceAndComments()
{
    for (;;)
    {
        while (isBlank (*p))
            ++p;

        if (p[0] != '/')
            return;

        if (p[1] == '/')
        {
            // Stops on the newline, which the next round skips as a blank, or on the final zero.
            while (*p != 0 && *p != '\n')
                ++p;
        }
        else if (p[1] == '*')
        {
            const auto* const end = std::strstr (p + 2, "*/");

            if (end == nullptr)
            {
                // skip() moves `location` only after this method returns, so the error would
                // otherwise name the token before.
                location.moveTo (p);
                throwError ("Unterminated '/*' comment");
            }

            p = end + 2;
        }
        else
        {
            return;
        }
    }
}

Token TokenIterator::readNextToken()
{
    if (isPartOfName (p, true))
        return readName();

    // Comes before the operators, or ".5" would be read as a dot and a 5.
    if (isDecimalDigit (*p) || (*p == '.' && isDecimalDigit (p[1])))
    {
        readNumber();
        return Token::literal;
    }

    if (*p == '"' || *p == '\'')
    {
        juce::String::CharPointerType end (p);
        juce::var text;

        if (const auto result = juce::JSON::parseQuotedString (end, text); result.failed())
            throwError (result.getErrorMessage());

        // The parser has moved `end` behind the closing quote. The text itself is not kept.
        p = end.getAddress();
        currentLiteral = {};
        return Token::literal;
    }

    // The first match wins, so the enum's order decides: ">>=" is tried before ">>", and that
    // before ">".
    for (int i = (int) firstOperator; i <= (int) lastOperator; ++i)
    {
        const auto* const text = getText ((Token) i);

        if (const auto length = std::strlen (text); std::strncmp (p, text, length) == 0)
        {
            p += length;
            return (Token) i;
        }
    }

    if (*p == '#' && juce::CharacterFunctions::isLetter (p[1]))
        throwError ("There is no #define and no #include: write static const float gain = 0.5f for a constant");

    if (*p != 0)
        throwError ("Unexpected character '" + juce::String::charToString (*juce::CharPointer_UTF8 (p)) + "' in source");

    return Token::eof;
}

Token TokenIterator::readName()
{
    const auto* const start = p;

    while (isPartOfName (p, false))
        p = getNextCharacter (p);

    const auto length = (size_t) (p - start);

    // Both tests are needed: "in" equals the start of "int", but keyword[2] is 't' and not the
    // end, so it remains a name.
    for (int i = (int) firstKeyword; i < (int) firstOperator; ++i)
        if (const auto* const keyword = getText ((Token) i); std::strncmp (keyword, start, length) == 0 && keyword[length] == 0)
            return (Token) i;

    currentName = juce::String (juce::CharPointer_UTF8 (start), juce::CharPointer_UTF8 (p));
    return Token::identifier;
}

//==============================================================================
void TokenIterator::readNumber()
{
    // The first two leave `p` untouched when they return false. readInteger() comes last because
    // it would take the 0 of "0x10" or the 1 of "1.5" and stop.
    if (! readHexadecimal() && ! readFloat())
        readInteger();
}

bool TokenIterator::readHexadecimal()
{
    if (p[0] != '0' || (p[1] != 'x' && p[1] != 'X') || getHexValue (p[2]) < 0)
        return false;

    juce::uint64 value = 0;

    for (p += 2; getHexValue (*p) >= 0; ++p)
        value = value * 16 + (juce::uint64) getHexValue (*p);

    // Keeps the low 32 bits: 0xffffffff becomes -1.
    currentLiteral = TypedValue ((int) value);
    return true;
}

bool TokenIterator::readFloat()
{
    const auto* end = skipDigits (p);
    const auto hasPoint = *end == '.';

    if (hasPoint)
        end = skipDigits (end + 1);

    // Where the exponent's digits must begin: behind "e-" in "1e-3", behind "e" in "1e3". At the
    // final zero nothing beyond it is read.
    const auto* const exponent = end + (*end == 0 ? 0 : end[1] == '+' || end[1] == '-' ? 2 : 1);

    // Without a point, only a complete exponent makes a floating-point number: "1e3" is one, "12"
    // is left to readInteger().
    if ((*end == 'e' || *end == 'E') && isDecimalDigit (*exponent))
        end = skipDigits (exponent);
    else if (! hasPoint)
        return false;

    const auto value = juce::String (juce::CharPointer_UTF8 (p), juce::CharPointer_UTF8 (end)).getDoubleValue();
    const auto isFloat = *end == 'f';
    currentLiteral = isFloat ? TypedValue ((float) value) : TypedValue (value);
    p = end + (isFloat ? 1 : 0);
    return true;
}

void TokenIterator::readInteger()
{
    // A leading 0 means octal: "010" gives 8, and "09" throws at the 9. "09.5" never gets here, as
    // readFloat() has taken it.
    const auto base = *p == '0' ? 8u : 10u;
    juce::uint64 value = 0;

    for (; isDecimalDigit (*p); ++p)
    {
        const auto digit = (unsigned) (*p - '0');

        if (digit >= base)
            throwError ("Decimal digit in octal constant");

        value = value * base + digit;
    }

    currentLiteral = TypedValue ((int) value);
}

} // namespace snex::jit::ParserHelpers
