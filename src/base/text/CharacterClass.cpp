#include "base/text/CharacterClass.h"

#include <locale.h>
#include <string_view>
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

//==============================================================================
/** The letter that a small letter and the accent behind it are together, or that two parts of a Korean syllable are. 0 if there is none. */
static juce::juce_wchar join (juce::juce_wchar letter, juce::juce_wchar accent) noexcept
{
    struct Accent { char32_t mark; std::u32string_view letters, joined; };

    static constexpr Accent accents[]
    {
        { 0x300, U"aeiouеиâăêôơưy", U"àèìòùѐѝầằềồờừỳ" },
        { 0x301, U"aeiouyclnrszαεηιϋουωгкâăêôơư", U"áéíóúýćĺńŕśźάέήίΰόύώѓќấắếốớứ" },
        { 0x302, U"aeioucghjswyạẹọ", U"âêîôûĉĝĥĵŝŵŷậệộ" },
        { 0x303, U"anoiuâăeêôơưy", U"ãñõĩũẫẵẽễỗỡữỹ" },
        { 0x304, U"aeiou", U"āēīōū" },
        { 0x306, U"aegiouиуạ", U"ăĕğĭŏŭйўặ" },
        { 0x307, U"cegz", U"ċėġż" },
        { 0x308, U"aeiouyιυеі", U"äëïöüÿϊϋёї" },
        { 0x309, U"aâăeêioôơuưy", U"ảẩẳẻểỉỏổởủửỷ" },
        { 0x30a, U"au", U"åů" },
        { 0x30b, U"ou", U"őű" },
        { 0x30c, U"cdelnrstz", U"čďěľňřšťž" },
        { 0x323, U"aeioơuưy", U"ạẹịọợụựỵ" },
        { 0x327, U"cgklnrst", U"çģķļņŗşţ" },
        { 0x328, U"aeiu", U"ąęįų" },
        { 0x3099, U"かきくけこさしすせそたちつてとはひふへほうカキクケコサシスセソタチツテトハヒフヘホウ", U"がぎぐげござじずぜぞだぢづでどばびぶべぼゔガギグゲゴザジズゼゾダヂヅデドバビブベボヴ" },
        { 0x309a, U"はひふへほハヒフヘホ", U"ぱぴぷぺぽパピプペポ" },
    };

    for (const auto& [mark, letters, joined] : accents)
        if (accent == static_cast<juce::juce_wchar> (mark))
            if (const auto index = letters.find (static_cast<char32_t> (letter)); index != std::u32string_view::npos)
                return static_cast<juce::juce_wchar> (joined[index]);

    constexpr int firstSyllable = 0xac00, numVowels = 21, numEnds = 28;
    const auto consonant = static_cast<int> (letter) - 0x1100, vowel = static_cast<int> (accent) - 0x1161;
    const auto syllable = static_cast<int> (letter) - firstSyllable, end = static_cast<int> (accent) - 0x11a7;

    if (juce::isPositiveAndBelow (consonant, 19) && juce::isPositiveAndBelow (vowel, numVowels))
        return static_cast<juce::juce_wchar> (firstSyllable + (consonant * numVowels + vowel) * numEnds);

    const auto isOpen = juce::isPositiveAndBelow (syllable, 19 * numVowels * numEnds) && syllable % numEnds == 0;
    return isOpen && end > 0 && end < numEnds ? static_cast<juce::juce_wchar> (firstSyllable + syllable + end) : 0;
}

juce::String CharacterClass::toSearchText (const juce::String& text)
{
    std::vector<juce::juce_wchar> result;
    result.reserve (static_cast<size_t> (text.length()) + 1);

    for (auto c = text.getCharPointer(); ! c.isEmpty();)
    {
        const auto next = toLowerCase (c.getAndAdvance());

        if (const auto joined = result.empty() || next < 0x300 ? 0 : join (result.back(), next); joined != 0)
            result.back() = joined;
        else
            result.push_back (next);
    }

    result.push_back (0);
    return juce::CharPointer_UTF32 (result.data());
}

} // namespace orva
