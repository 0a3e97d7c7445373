#include "markdown/layout/StyledText.h"

namespace orva
{

void StyledText::append (const char* utf8, size_t numBytes, const juce::Font& font, juce::Colour colour)
{
    if (numBytes == 0)
        return;

    if (runs.empty() || runs.back().colour != colour || runs.back().font != font)
        runs.push_back ({ {}, font, colour });

    runs.back().text.append (utf8, numBytes);

    for (size_t i = 0; i < numBytes; ++i)
        length += (utf8[i] & 0xc0) != 0x80;
}

void StyledText::append (const juce::String& text, const juce::Font& font, juce::Colour colour)
{
    append (text.toRawUTF8(), text.getNumBytesAsUTF8(), font, colour);
}

void StyledText::removeLastBreaks()
{
    while (! runs.empty())
    {
        auto& text = runs.back().text;
        const auto end = text.find_last_not_of (" \n") + 1;

        if (text.find ('\n', end) == std::string::npos)
            return;

        length -= (int) (text.size() - end);
        text.resize (end);

        if (! text.empty())
            return;

        runs.pop_back();
    }
}

juce::AttributedString StyledText::create() const
{
    auto text = runs.empty() ? juce::AttributedString() : create (0, runs.size());
    text.setJustification (juce::Justification::left);
    text.setWordWrap (juce::AttributedString::byWord);
    text.setLineSpacing (8.0f);
    return text;
}

/** Joins halves, so that thousands of runs take thousands of steps and not millions. */
juce::AttributedString StyledText::create (size_t firstRun, size_t endRun) const
{
    juce::AttributedString text;

    if (endRun - firstRun == 1)
    {
        const auto& run = runs[firstRun];
        text.append (juce::String::fromUTF8 (run.text.data(), (int) run.text.size()), run.font, run.colour);
        return text;
    }

    const auto middle = (firstRun + endRun) / 2;
    text = create (firstRun, middle);
    text.append (create (middle, endRun));
    return text;
}

} // namespace orva
