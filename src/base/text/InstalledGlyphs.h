#pragma once

#include <juce_graphics/juce_graphics.h>

namespace orva
{

/** Characters as the installed fonts draw them, for typefaces that lack them. Any thread. */
namespace installedGlyphs
{
    enum class Style { regular, bold, monospaced };

    /** For a font whose em is 1 */
    struct Glyph
    {
        juce::Path outline;
        float width = 0.0f;
    };

    /** Null when no installed font has the character. What it points to stays. */
    const Glyph* find (juce::juce_wchar, Style);
}

} // namespace orva
