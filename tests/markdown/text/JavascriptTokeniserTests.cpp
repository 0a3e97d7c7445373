#include "markdown/text/JavascriptTokeniser.h"

#include <doctest/doctest.h>

using namespace orva;

namespace
{

/** One letter for each token: error, comment, keyword, operator, identifier, integer, float, string, bracket, punctuation,
    preprocessor line */
std::string tokeniseScript (const char* code)
{
    juce::CodeDocument document;
    document.replaceAllContent (juce::String::fromUTF8 (code));
    juce::CodeDocument::Iterator source (document);
    JavascriptTokeniser tokeniser;
    std::string types;

    for (source.skipWhitespace(); ! source.isEOF(); source.skipWhitespace())
        types += "ECKOIDFSBPR"[tokeniser.readNextToken (source)];

    return types;
}

} // namespace

TEST_CASE ("the script's tokens")
{
    struct Case { const char *code, *types; };

    const Case cases[] {
        { "Engine engine Synth isDefined readLock", "KIKKK" },
        { "const var _x1 = Console.print;", "KKIOKPIP" },
        { "protectedprotectedprotected", "I" },
        { "== === && <<= ++ -- -5 - 5", "OOOOOOODOD" },
        { "0x1F 017 1.5e3f .5 5. 1e", "DDFFFEI" },
        { "'a\\'b' \"c", "SS" },
        { "a / b // c\n/* d", "IOICC" },
        { "#if x \\\n y\nz", "RI" },
        { "f([1, 2]) ? {} : ~1", "IBBDPDBBOBBPOD" },
        { "\xe2\x82\xac \\", "EE" },
    };

    for (auto& c : cases)
    {
        CAPTURE (std::string (c.code));
        CHECK (tokeniseScript (c.code) == c.types);
    }

    CHECK (JavascriptTokeniser().getDefaultColourScheme().types.size() == 11);
}
