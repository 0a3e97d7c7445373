#pragma once

#include "base/text/EmbeddedFonts.h"
#include "base/text/RenamedTypeface.h"
#include "core/controller/FontRegistry.h"

namespace orva
{

/** The font that the properties of a control describe. */
inline juce::Font getControlFont (const FontRegistry& fonts, const juce::String& name, const juce::String& style, float size)
{
    const auto height = juce::jlimit (0.1f, 10000.0f, size);

    if (name == "Oxygen" || name == "Default")
        return style == "Bold" ? EmbeddedFonts::getBoldFont (height) : EmbeddedFonts::getRegularFont (height);

    if (name == "Source Code Pro")
        return style.contains ("Bold") ? EmbeddedFonts::getMonospacedBoldFont (height) : EmbeddedFonts::getMonospacedFont (height);

    const auto font = fonts.getFontFromString (name, height);
    juce::StringArray customFonts;
    fonts.fillWithCustomFonts (customFonts);

    if (! customFonts.contains (name) && (style.contains ("Bold") || style.contains ("Italic")))
        return RenamedTypeface::withStyle (font, style.contains ("Bold"), style.contains ("Italic"));

    return font;
}

} // namespace orva
