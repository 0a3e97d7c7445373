#include "base/text/SimilarNames.h"

#include <numeric>

namespace orva
{

/** How many letters have to be changed, added or left out. Capital ones are the same. */
static int getDistance (const juce::String& a, const juce::String& b)
{
    std::vector<int> row (static_cast<size_t> (b.length()) + 1);
    std::iota (row.begin(), row.end(), 0);

    for (int i = 0; i < a.length(); ++i)
    {
        auto diagonal = std::exchange (row[0], i + 1);

        for (int j = 0; j < b.length(); ++j)
        {
            auto& cell = row[static_cast<size_t> (j) + 1];
            const auto replaced = diagonal + (juce::CharacterFunctions::toLowerCase (a[i]) == juce::CharacterFunctions::toLowerCase (b[j]) ? 0 : 1);
            diagonal = std::exchange (cell, juce::jmin (replaced, cell + 1, row[static_cast<size_t> (j)] + 1));
        }
    }

    return row.back();
}

juce::String findSimilarName (const juce::String& name, const juce::StringArray& names)
{
    juce::String nearest;
    auto distance = name.length() < 4 ? 2 : 3;      // less than this

    for (const auto& other : names)
    {
        if (std::abs (name.length() - other.length()) >= distance)
            continue;

        if (const auto d = getDistance (name, other); d < distance && d < other.length())
        {
            nearest = other;
            distance = d;
        }
    }

    return nearest;
}

juce::String suggestSimilarName (const juce::String& name, const juce::StringArray& names)
{
    constexpr int shortestStem = 3;

    // The beginning of others, as "Loop" of "LoopStart" and "LoopEnd"
    if (name.length() >= shortestStem)
    {
        juce::StringArray longer;

        for (const auto& other : names)
            if (other.startsWithIgnoreCase (name) && ! other.equalsIgnoreCase (name))
                longer.add (other.quoted());

        if (! longer.isEmpty())
        {
            const auto last = longer.strings.removeAndReturn (longer.size() - 1);
            return ". Is it " + (longer.isEmpty() ? juce::String() : longer.joinIntoString (", ") + " or ") + last + "?";
        }
    }

    const auto similar = findSimilarName (name, names);
    return similar.isNotEmpty() ? ". Is it " + similar.quoted() + "?" : juce::String();
}

juce::String suggestName (const juce::String& name, const juce::StringArray& names)
{
    constexpr int mostThatAreRead = 40;

    if (const auto similar = suggestSimilarName (name, names); similar.isNotEmpty())
        return similar;

    auto shown = names;
    shown.removeEmptyStrings();
    return shown.isEmpty() || shown.size() > mostThatAreRead ? juce::String() : ", but " + shown.joinIntoString (", ");
}

} // namespace orva
