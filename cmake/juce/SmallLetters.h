/*  Comes before juce_core.cpp, which otherwise asks the host's language for small and capital letters: in Turkish that of "I" isn't "i",
    and "C" knows none with an accent. */
#pragma once

#include <cwctype>
#include <locale.h>

static locale_t getLocaleOfLetters()
{
    static const locale_t locale = []
    {
        const auto unicode = newlocale (LC_CTYPE_MASK, "C.UTF-8", nullptr);
        return unicode != nullptr ? unicode : newlocale (LC_CTYPE_MASK, "C", nullptr);
    }();

    return locale;
}

#define towlower(character) towlower_l (character, getLocaleOfLetters())
#define towupper(character) towupper_l (character, getLocaleOfLetters())
