#include "scripting/engine/lang/TokenIterator.h"
#include "base/text/CharacterClass.h"

#include <cstring>

namespace orva::script
{

static bool isDigit (char c) noexcept         { return c >= '0' && c <= '9'; }
static bool isWhitespace (char c) noexcept    { return c == ' ' || (c >= 9 && c <= 13); }

static juce::juce_wchar characterAt (const char* p) noexcept    { return *juce::CharPointer_UTF8 (p); }

/** Never passes the end of the text, however broken its encoding is. */
static const char* nextCharacter (const char* p) noexcept
{
    for (++p; (*p & 0xc0) == 0x80;)
        ++p;

    return p;
}

//==============================================================================
TokenIterator::TokenIterator (const juce::String& code, const juce::String& externalFile)
    : location { new SourceText (code, externalFile), 0 },
      start (location.source->text.toRawUTF8()),
      p (start)
{
    skip();
}

void TokenIterator::skip()
{
    skipWhitespaceAndComments();
    location.position = static_cast<int> (p - start);
    currentType = readToken();
}

void TokenIterator::match (TokenType expected)
{
    if (currentType != expected)
    {
        const auto before = juce::String (juce::CharPointer_UTF8 (start), juce::CharPointer_UTF8 (start + location.position)).trimEnd();

        if (currentType == TokenTypes::identifier && before.getLastCharacters (4).trimCharactersAtStart (" \t\r\n(){};") == "let")
            throwError ("There is no 'let': write 'var', or 'local' in callbacks and inline functions");

        throwError ("Found " + getTokenName (currentType) + " when expecting " + getTokenName (expected));
    }

    skip();
}

bool TokenIterator::matchIf (TokenType expected)
{
    if (currentType != expected)
        return false;

    skip();
    return true;
}

//==============================================================================
void TokenIterator::skipWhitespaceAndComments()
{
    for (;;)
    {
        while (isWhitespace (*p))
            ++p;

        if (p[0] != '/')
            return;

        if (p[1] == '/')
            while (*p != 0 && *p != '\n')
                ++p;
        else if (p[1] == '*')
            readBlockComment();
        else
            return;
    }
}

void TokenIterator::readBlockComment()
{
    const auto* end = std::strstr (p + 2, "*/");
    const juce::String text (juce::CharPointer_UTF8 (p), end != nullptr ? juce::CharPointer_UTF8 (end) : juce::CharPointer_UTF8 (p + std::strlen (p)));

    lastComment = text.fromFirstOccurrenceOf ("/**", false, false).trim();

    if (end == nullptr)
    {
        location.position = static_cast<int> (p - start);
        throwError ("Unterminated '/*' comment");
    }

    p = end + 2;
}

TokenType TokenIterator::readToken()
{
    const auto c = characterAt (p);

    if (c == '_' || CharacterClass::isLetter (c))
        return readName();

    if ((isDigit (*p) && readNumber()) || (*p == '.' && readFloat()))
        return TokenTypes::literal;

    if (*p == '"' || *p == '\'')
    {
        readText (*p);
        return TokenTypes::literal;
    }

    if (p[0] == '=' && p[1] == '>')
        throwError ("There are no arrow functions: write 'function (x) { return x; }'");

    if (*p == '`')
        throwError ("There are no template strings: write \"text \" + value");

    for (const auto* type : TokenTypes::operators)
        if (matchText (type))
            return type;

    if (*p != 0)
        throwError ("Unexpected character '" + juce::String::charToString (c) + "' in source");

    return TokenTypes::eof;
}

TokenType TokenIterator::readName()
{
    const auto* end = p;

    while (*end == '_' || CharacterClass::isLetterOrDigit (characterAt (end)))
        end = nextCharacter (end);

    const auto* name = std::exchange (p, end);
    const auto length = static_cast<size_t> (end - name);

    for (const auto* keyword : TokenTypes::keywords)
        if (std::strlen (keyword) == length && std::memcmp (keyword, name, length) == 0)
            return keyword;

    currentValue = juce::String (juce::CharPointer_UTF8 (name), juce::CharPointer_UTF8 (end));
    return TokenTypes::identifier;
}

bool TokenIterator::matchText (const char* text) noexcept
{
    const auto length = std::strlen (text);

    if (std::strncmp (p, text, length) != 0)
        return false;

    p += length;
    return true;
}

//==============================================================================
bool TokenIterator::readNumber()
{
    if (! readHexadecimal() && ! readFloat())
    {
        if (*p == '0')
            readOctal();
        else
            readDecimal();
    }

    return true;
}

bool TokenIterator::readHexadecimal()
{
    if (p[0] != '0' || (p[1] != 'x' && p[1] != 'X') || juce::CharacterFunctions::getHexDigitValue (static_cast<juce::uint8> (p[2])) < 0)
        return false;

    std::uint64_t value = 0;
    p += 2;

    for (int digit; (digit = juce::CharacterFunctions::getHexDigitValue (static_cast<juce::uint8> (*p))) >= 0; ++p)
        value = value * 16 + static_cast<unsigned> (digit);

    currentValue = static_cast<juce::int64> (value);
    return true;
}

bool TokenIterator::readFloat()
{
    const auto skipDigits = [] (const char* t) { while (isDigit (*t)) ++t; return t; };

    const auto* end = skipDigits (p);
    auto numDigits = end - p;
    const bool hasPoint = *end == '.';

    if (hasPoint)
    {
        const auto* fraction = end + 1;
        end = skipDigits (fraction);
        numDigits += end - fraction;
    }

    if (numDigits == 0)
        return false;

    bool hasExponent = false;

    if (*end == 'e' || *end == 'E')
    {
        const auto* exponent = end + ((end[1] == '+' || end[1] == '-') ? 2 : 1);
        hasExponent = isDigit (*exponent);

        if (! hasExponent)
            return false;

        end = skipDigits (exponent);
    }

    if (! hasPoint && ! hasExponent)
        return false;

    currentValue = juce::String (juce::CharPointer_UTF8 (p), juce::CharPointer_UTF8 (end)).getDoubleValue();
    p = end;
    return true;
}

void TokenIterator::readOctal()
{
    std::uint64_t value = 0;

    for (; isDigit (*p); ++p)
    {
        if (*p > '7')
            throwError ("Decimal digit in octal constant");

        value = value * 8 + static_cast<unsigned> (*p - '0');
    }

    currentValue = static_cast<juce::int64> (value);
}

void TokenIterator::readDecimal()
{
    std::uint64_t value = 0;

    for (; isDigit (*p); ++p)
        value = value * 10 + static_cast<unsigned> (*p - '0');

    currentValue = static_cast<juce::int64> (value);
}

//==============================================================================
void TokenIterator::readText (char quote)
{
    juce::MemoryOutputStream text;

    for (++p; *p != quote;)
    {
        auto c = characterAt (p);

        if (c != 0)
            p = nextCharacter (p);

        if (c == '\\')
            c = readEscape();

        if (c == 0)
            throwError ("Unexpected end-of-input in string constant");

        text.appendUTF8Char (c);
    }

    ++p;
    currentValue = text.toUTF8();
}

/** The character that stands for what follows a backslash; 0 at the end of the script. */
juce::juce_wchar TokenIterator::readEscape()
{
    const auto c = characterAt (p);

    if (c == 0)
        return 0;

    p = nextCharacter (p);

    switch (c)
    {
        case 'a':  return '\a';
        case 'b':  return '\b';
        case 'f':  return '\f';
        case 'n':  return '\n';
        case 'r':  return '\r';
        case 't':  return '\t';
        case 'u':  break;
        default:   return c;
    }

    juce::juce_wchar result = 0;

    for (int i = 0; i < 4; ++i, ++p)
    {
        const auto digit = juce::CharacterFunctions::getHexDigitValue (static_cast<juce::uint8> (*p));

        if (digit < 0)
            throwError ("Syntax error in unicode escape sequence");

        result = (result << 4) + static_cast<juce::juce_wchar> (digit);
    }

    return result;
}

} // namespace orva::script
