#include "base/text/EmbeddedFonts.h"
#include "assets/AssetData.h"
#include "base/text/RenamedTypeface.h"

namespace orva
{

static juce::Typeface::Ptr make (const char* family, const char* style, const EmbeddedFile& file, float extraThickness = 0.0f)
{
    return RenamedTypeface::create (file.data, file.size, family, style, extraThickness);
}

juce::Typeface::Ptr EmbeddedFonts::getBold()
{
    static const auto typeface = make ("Oxygen", "Bold", assets::Oxygen_Sans_Bold_ttf);
    return typeface;
}

juce::Typeface::Ptr EmbeddedFonts::getRegular()
{
    static const auto typeface = make ("Oxygen", "Regular", assets::Oxygen_Sans_ttf);
    return typeface;
}

juce::Typeface::Ptr EmbeddedFonts::getMonospaced()
{
    static const auto typeface = make ("Source Code Pro", "Regular", assets::OxygenMono_Regular_ttf);
    return typeface;
}

juce::Typeface::Ptr EmbeddedFonts::getMonospacedBold()
{
    static const auto typeface = make ("Source Code Pro", "Bold", assets::OxygenMono_Regular_ttf, 0.03f);
    return typeface;
}

juce::Font EmbeddedFonts::getBoldVariant (const juce::Font& font)
{
    if (font.isBold())
        return font;

    if (font.getTypefaceName().startsWith ("Oxygen"))
        return getBoldFont (font.getHeight());

    return font.getTypefaceName().startsWith ("Source Code") ? getMonospacedFont (font.getHeight()) : RenamedTypeface::withStyle (font, true, font.isItalic());
}

} // namespace orva
