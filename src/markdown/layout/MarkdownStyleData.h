#pragma once

#include "base/text/EmbeddedFonts.h"

namespace orva
{

/** Fonts and colours of a page. */
struct MarkdownStyleData
{
    juce::Font font { EmbeddedFonts::getRegularFont (13.0f) };     /**< its height is replaced by `fontSize` */
    juce::Font boldFont;                                           /**< only for `useSpecialBoldFont` */
    float fontSize = 18.0f;

    juce::Colour codeBackgroundColour { 0x33888888 };
    juce::Colour linkBackgroundColour { 0x008888ff };
    juce::Colour textColour { 0xffffffff };
    juce::Colour codeColour { 0xffffffff };
    juce::Colour linkColour { 0xffaaaaff };
    juce::Colour headlineColour { 0xff90ffb1 };
    juce::Colour backgroundColour { 0xff333333 };

    bool useSpecialBoldFont = false;

    /** For pages on a light ground */
    static MarkdownStyleData createLight()
    {
        MarkdownStyleData style;
        style.textColour = style.codeColour = juce::Colour (0xff333333);
        style.linkColour = juce::Colour (0xff000044);
        style.headlineColour = juce::Colour (0xff444444);
        style.backgroundColour = juce::Colour (0xffeeeeee);
        return style;
    }

    /** The same text in other colours */
    MarkdownStyleData withColoursOf (const MarkdownStyleData& other) const
    {
        auto style = other;
        style.font = font;
        style.boldFont = boldFont;
        style.fontSize = fontSize;
        style.useSpecialBoldFont = useSpecialBoldFont;
        return style;
    }

    /** A page without a ground of its own lies on one that its text is made for. */
    bool isLight() const
    {
        return backgroundColour.getFloatAlpha() < 0.5f ? textColour.getPerceivedBrightness() < 0.5f : backgroundColour.getPerceivedBrightness() >= 0.5f;
    }

    juce::Font getFont() const                { return font.withHeight (fontSize); }
    juce::Font getBoldFont() const            { return useSpecialBoldFont ? boldFont.withHeight (fontSize) : EmbeddedFonts::getBoldVariant (getFont()); }
    juce::Font getMonospacedFont() const      { return EmbeddedFonts::getMonospacedFont (fontSize); }

    /** Margins and gaps grow with the text. */
    float getUnit() const noexcept            { return fontSize / 17.0f; }
};

} // namespace orva
