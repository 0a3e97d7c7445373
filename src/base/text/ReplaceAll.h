#pragma once

#include <juce_core/juce_core.h>

#include <string_view>

namespace orva
{

/** Does what juce::String::replace does, but copies a long text only once and not for each place. A result of more than
    `maxBytes` isn't whole. */
inline juce::String replaceAll (const juce::String& text, std::string_view from, std::string_view to, size_t maxBytes = std::string::npos)
{
    const std::string_view source (text.toRawUTF8(), text.getNumBytesAsUTF8());
    auto next = source.find (from);

    if (next == std::string_view::npos)
        return text;

    std::string result;
    size_t start = 0;

    for (; next != std::string_view::npos && result.size() <= maxBytes; next = source.find (from, start))
    {
        result.append (source, start, next - start).append (to);
        start = next + from.size();
    }

    result.append (source, start);
    return juce::String::fromUTF8 (result.data(), (int) result.size());
}

} // namespace orva
