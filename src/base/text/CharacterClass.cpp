#include "base/text/CharacterClass.h"

#include <locale.h>
#include <wctype.h>

namespace orva
{

/** JUCE asks the process's locale, which belongs to the host and knows ASCII only when it is "C". */
static locale_t getUnicodeLocale() noexcept
{
    static const locale_t locale = []
    {
        auto unicode = newlocale (LC_CTYPE_MASK, "C.UTF-8", nullptr);
        return unicode != nullptr ? unicode : newlocale (LC_CTYPE_MASK, "C", nullptr);
    }();

    return locale;
}

bool CharacterClass::isLetter (juce::juce_wchar c) noexcept
{
    return iswalpha_l (static_cast<wint_t> (c), getUnicodeLocale()) != 0;
}

bool CharacterClass::isLetterOrDigit (juce::juce_wchar c) noexcept
{
    return iswalnum_l (static_cast<wint_t> (c), getUnicodeLocale()) != 0;
}

juce::juce_wchar CharacterClass::toLowerCase (juce::juce_wchar c) noexcept
{
    return static_cast<juce::juce_wchar> (towlower_l (static_cast<wint_t> (c), getUnicodeLocale()));
}

template <typename Map>
static juce::String mapCharacters (const juce::String& text, Map&& map)
{
    juce::String result;
    result.preallocateBytes (text.getNumBytesAsUTF8() + 8);

    for (auto c = text.getCharPointer(); ! c.isEmpty();)
        result << juce::String::charToString (static_cast<juce::juce_wchar> (map (static_cast<wint_t> (c.getAndAdvance()))));

    return result;
}

juce::String CharacterClass::toLowerCase (const juce::String& text)
{
    return mapCharacters (text, [] (juce::juce_wchar c) { return toLowerCase (c); });
}

juce::String CharacterClass::toUpperCase (const juce::String& text)
{
    return mapCharacters (text, [] (wint_t c) { return towupper_l (c, getUnicodeLocale()); });
}

} // namespace orva
