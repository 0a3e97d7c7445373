#pragma once

#include <juce_core/juce_core.h>

#include <set>

namespace orva
{

/** Tells the HTML tags of a page from other text in angle brackets: "<br>" is one, "<Ctrl>" and "<title>.wav" aren't. */
class HtmlTags
{
public:
    explicit HtmlTags (const juce::String& page);

    /** The length of the tag or comment that a text begins with; 0 when that is no tag. */
    size_t getTagLength (std::string_view) const;

private:
    std::set<std::string> opened, closed;       // names
};

} // namespace orva
