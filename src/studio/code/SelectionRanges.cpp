#include "studio/code/SelectionRanges.h"

namespace orva
{

SelectionRanges::SelectionRanges (juce::CodeDocument& d, std::function<void()> c) : document (d), whenCleared (std::move (c))
{
    document.addListener (this);
}

SelectionRanges::~SelectionRanges()
{
    document.removeListener (this);
}

void SelectionRanges::documentChanged (juce::Range<int> edited)
{
    if (isEditing || ranges.empty() || edited == std::exchange (expectedEdit, {}))
        return;

    clear();
    whenCleared();
}

bool SelectionRanges::addNext (const juce::Range<int>& selected)
{
    std::erase_if (ranges, [] (const auto& range) { return range.isEmpty(); });

    if (ranges.empty())
    {
        if (! selected.isEmpty())
            ranges.push_back (selected);

        return ! selected.isEmpty();
    }

    const auto last = ranges.back();
    const auto text = document.getAllContent();
    const auto found = text.indexOf (last.getEnd(), text.substring (last.getStart(), last.getEnd()));

    if (found >= 0)
        ranges.push_back ({ found, found + last.getLength() });

    return false;
}

void SelectionRanges::addAll (const juce::String& text)
{
    const auto content = document.getAllContent();

    for (auto found = content.indexOf (text); found >= 0; found = content.indexOf (found + text.length(), text))
        ranges.push_back ({ found, found + text.length() });
}

bool SelectionRanges::contains (int caret) const noexcept
{
    return ! ranges.empty() && caret >= ranges[0].getStart() && caret <= ranges[0].getEnd();
}

void SelectionRanges::insert (int caret, const juce::String& text)
{
    const juce::ScopedValueSetter<bool> editing (isEditing, true);
    const auto offset = caret - ranges[0].getStart(), length = text.length();
    expectedEdit = { caret, caret + length };

    for (size_t i = 0; i < ranges.size(); ++i)
    {
        // Where the range is now: all before it have grown, but for the first one
        const auto start = ranges[i].getStart() + static_cast<int> (i) * length;

        if (i > 0)
            document.insertText (start - length + offset, text);

        ranges[i] = { start, start + ranges[i].getLength() + length };
    }
}

void SelectionRanges::deleteBackwards (int caret)
{
    if (caret == 0)
        return;

    const juce::ScopedValueSetter<bool> editing (isEditing, true);
    const auto offset = caret - ranges[0].getStart();
    expectedEdit = { caret - 1, caret };
    const auto isBefore = offset == 0;      // then the ranges move, and lose nothing

    for (size_t i = 0; i < ranges.size(); ++i)
    {
        const auto start = ranges[i].getStart() - static_cast<int> (i);

        if (i > 0)
            document.deleteSection (start + offset, start + offset + 1);

        ranges[i] = juce::Range<int>::withStartAndLength (start - (isBefore ? 1 : 0), juce::jmax (0, ranges[i].getLength() - (isBefore ? 0 : 1)));
    }
}

} // namespace orva
