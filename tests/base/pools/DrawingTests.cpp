#include "base/pools/SafeDecoding.h"

#include <doctest/doctest.h>

using namespace orva;

static juce::String repeat (const char* text, int number) { return juce::String::repeatedString (text, number); }

TEST_CASE ("a drawing whose elements all copy a large one is refused, a small one is drawn")
{
    const auto rectangle = "<rect width='9' height='9'/>";

    const auto draw = [&] (const juce::String& kind, int number)
    {
        const auto content = kind == "path"     ? "<path id='a' d='M0 0" + repeat ("l1 1", number) + "'/>" + repeat ("<use xlink:href='#a'/>", number)
                           : kind == "clip"     ? "<clipPath id='a'>" + repeat (rectangle, number) + "</clipPath><g clip-path='url( # a )'>" + repeat (rectangle, number) + "</g>"
                           : kind == "gradient" ? "<linearGradient id='a'>" + repeat ("<stop offset='1'/>", number) + "</linearGradient><g fill='url(#a)'>" + repeat (rectangle, number) + "</g>"
                                                : "<style>" + repeat (".a{fill:red}", number) + "</style>" + repeat ("<rect class='b' width='9' height='9'/>", number);
        return SafeDecoding::readDrawing ("<svg>" + content + "</svg>");
    };

    for (const auto* kind : { "path", "clip", "gradient", "style" })
    {
        CAPTURE (kind);
        CHECK (draw (kind, 50) != nullptr);
        CHECK (draw (kind, 10000) == nullptr);
    }
}
