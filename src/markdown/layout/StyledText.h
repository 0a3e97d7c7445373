#pragma once

#include <juce_graphics/juce_graphics.h>

namespace orva
{

/** Gathers runs of text for a juce::AttributedString, whose own `append` takes longer the more text there is. */
class StyledText
{
public:
    void append (const char* utf8, size_t numBytes, const juce::Font&, juce::Colour);
    void append (const juce::String&, const juce::Font&, juce::Colour);

    /** In characters */
    int getLength() const noexcept      { return length; }

    /** Line breaks at the end, with the blanks behind them */
    void removeLastBreaks();

    /** Whether the next word would stand apart from the last one. */
    bool endsWithBlank() const          { return runs.empty() || (unsigned char) runs.back().text.back() <= ' '; }

    bool isBlank() const                { return std::ranges::all_of (runs, [] (auto& run) { return run.text.find_first_not_of (" \n") == std::string::npos; }); }

    juce::AttributedString create() const;

private:
    struct Run
    {
        std::string text;
        juce::Font font;
        juce::Colour colour;
    };

    juce::AttributedString create (size_t firstRun, size_t endRun) const;

    std::vector<Run> runs;
    int length = 0;
};

} // namespace orva
