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

TEST_CASE ("a drawing with many parts and styles looks as JUCE draws it")
{
    const juce::String styles = "<style>.a{fill:red} .a,.b{fill:blue;stroke:green} .c{stroke:black}</style>", laterStyles = "<style>.a{fill:yellow}</style>";
    const juce::String clip = "<clipPath id='k'><circle cx='50' cy='50' r='40'/></clipPath>";
    juce::String shapes;

    for (int i = 0; i < 200; ++i)
        shapes << "<rect class='" << juce::String::charToString ("abcd"[i % 4]) << "' x='" << i % 20 * 5 << "' y='" << i / 20 * 10 << "' width='4' height='8'/>";

    for (const auto* group : { "<g>", "<g stroke-width='3'>", "<g class='c' transform='rotate(20)'>", "<g clip-path='url(#k)'>" })
    {
        CAPTURE (group);
        const auto svg = "<svg width='100' height='100'>" + styles + laterStyles + clip + group + shapes + "</g>" + shapes + "</svg>";
        const auto plain = juce::Drawable::createFromSVG (*juce::parseXML (svg)), safe = SafeDecoding::readDrawing (svg);
        REQUIRE (safe != nullptr);
        juce::Image pictures[] { { juce::Image::RGB, 100, 100, true, juce::SoftwareImageType() }, { juce::Image::RGB, 100, 100, true, juce::SoftwareImageType() } };
        int numDifferent = 0, numDrawn = 0;

        for (const auto& [drawing, picture] : { std::pair (plain.get(), &pictures[0]), std::pair (safe.get(), &pictures[1]) })
        {
            juce::Graphics g (*picture);
            drawing->draw (g, 1.0f);
        }

        for (int i = 0; i < 100 * 100; ++i)
        {
            const auto expected = pictures[0].getPixelAt (i % 100, i / 100), found = pictures[1].getPixelAt (i % 100, i / 100);
            numDrawn += expected != juce::Colours::black;
            numDifferent += std::abs (expected.getRed() - found.getRed()) + std::abs (expected.getGreen() - found.getGreen()) + std::abs (expected.getBlue() - found.getBlue()) > 24;
        }

        CHECK (numDrawn > 1000);
        CHECK (numDifferent < 20);
    }
}
