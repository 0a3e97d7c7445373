/*
 * Turns tokens into text through one table, indexed by the enum's value.
 */
#include "snex/text/Token.h"

namespace snex::jit
{

const char* getText (Token token) noexcept
{
    static constexpr const char* texts[] =
    {
        "$eof", "$identifier", "$literal",

        "float", "int", "double", "bool", "void", "auto", "const",
        "span", "dyn", "wrap", "block",
        "true", "false",
        "if", "else", "for", "return", "break", "continue",
        "class", "struct", "namespace", "using", "static", "public", "private",

        ";", ".", ",", "(", ")", "{", "}", "[", "]", "::", ":", "?",
        "===", "==", "=", "!==", "!=", "!",
        "+=", "++", "+", "-=", "--", "-", "*=", "*", "/=", "/", "%=", "%",
        "^=", "^", "&=", "&&", "&", "|=", "||", "|",
        "<<=", "<=", "<<", "<",
        ">>>", ">>=", ">>", ">=", ">"
    };

    // Catches a missing or surplus entry, but not two that are swapped: the order must be kept by
    // hand.
    static_assert (std::size (texts) == (size_t) lastOperator + 1);
    return texts[(size_t) token];
}

juce::String getTokenName (Token token)
{
    const juce::String text (getText (token));
    // The kinds before the keywords lose their "$", so "$eof" becomes eof, while "return" gets
    // quotes.
    return token < firstKeyword ? text.substring (1) : text.quoted ('\'');
}

} // namespace snex::jit
