#include "markdown/text/JavascriptTokeniser.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace orva
{
namespace
{

constexpr auto scriptKeywords = std::to_array<std::string_view> ({
    "if", "in", "do", "or",
    "for", "reg", "let", "int", "new", "try", "var", "NaN",
    "void", "this", "true", "long", "else", "char", "enum", "case", "goto", "byte", "eval", "null", "with",
    "Synth", "float", "const", "while", "break", "false", "catch", "class", "final", "yield", "Array", "local",
    "Engine", "return", "delete", "double", "export", "public", "static", "switch", "global", "typeof", "inline",
    "Message", "Console", "Content", "default", "finally", "private",
    "continue", "protected", "volatile", "undefined", "function", "readLock", "writeLock", "namespace", "isDefined" });

int readScriptIdentifier (juce::CodeDocument::Iterator& source)
{
    std::array<char, 16> name;      // longer ones are no keywords
    size_t length = 0;

    while (juce::CppTokeniserFunctions::isIdentifierBody (source.peekNextChar()))
    {
        const auto character = source.nextChar();

        if (length < name.size())
            name[length] = character < 128 ? (char) character : '?';

        ++length;
    }

    const auto isKeyword = length <= name.size()
                        && std::ranges::find (scriptKeywords, std::string_view (name.data(), length)) != scriptKeywords.end();

    return isKeyword ? juce::CPlusPlusCodeTokeniser::tokenType_keyword : juce::CPlusPlusCodeTokeniser::tokenType_identifier;
}

} // namespace

int JavascriptTokeniser::readNextToken (juce::CodeDocument::Iterator& source)
{
    source.skipWhitespace();

    // All but the names is as in C++.
    return juce::CppTokeniserFunctions::isIdentifierStart (source.peekNextChar()) ? readScriptIdentifier (source)
                                                                                 : juce::CppTokeniserFunctions::readNextToken (source);
}

juce::CodeEditorComponent::ColourScheme JavascriptTokeniser::getDefaultColourScheme()
{
    // In the order of CPlusPlusCodeTokeniser::TokenType
    juce::CodeEditorComponent::ColourScheme scheme;
    scheme.set ("Error", juce::Colour (0xffbb3333));
    scheme.set ("Comment", juce::Colour (0xff77cc77));
    scheme.set ("Keyword", juce::Colour (0xffbbbbff));
    scheme.set ("Operator", juce::Colour (0xffcccccc));
    scheme.set ("Identifier", juce::Colour (0xffddddff));
    scheme.set ("Integer", juce::Colour (0xffddaadd));
    scheme.set ("Float", juce::Colour (0xffeeaa00));
    scheme.set ("String", juce::Colour (0xffddaaaa));
    scheme.set ("Bracket", juce::Colour (0xffffffff));
    scheme.set ("Punctuation", juce::Colour (0xffcccccc));
    scheme.set ("Preprocessor Text", juce::Colour (0xffcc7777));
    return scheme;
}

} // namespace orva
