#include "base/text/EmbeddedFonts.h"
#include "assets/AssetData.h"

namespace orva
{

namespace
{
/** A typeface under the name that presets and scripts know it by, whatever its file says. Can draw itself bolder. */
class RenamedTypeface : public juce::Typeface
{
public:
    RenamedTypeface (const juce::String& family, const juce::String& styleName, const EmbeddedFile& file, float extraThickness = 0.0f)
        : juce::Typeface (family, styleName)
        , source (createSystemTypefaceFor (file.data, file.size))
        , thickness (extraThickness)
    {
    }

    float getAscent() const override                            { return source->getAscent(); }
    float getDescent() const override                           { return source->getDescent(); }
    float getHeightToPointsFactor() const override              { return source->getHeightToPointsFactor(); }
    float getStringWidth (const juce::String& text) override    { return source->getStringWidth (text); }
    bool isHinted() const override                              { return source->isHinted(); }

    void getGlyphPositions (const juce::String& text, juce::Array<int>& glyphs, juce::Array<float>& xOffsets) override
    {
        source->getGlyphPositions (text, glyphs, xOffsets);
    }

    bool getOutlineForGlyph (int glyph, juce::Path& path) override
    {
        if (! source->getOutlineForGlyph (glyph, path))
            return false;

        // Drawn twice side by side: unlike an outline of its own, that never cuts holes into the glyph.
        if (thickness > 0.0f)
            path.addPath (juce::Path (path), juce::AffineTransform::translation (thickness, 0.0f));

        return true;
    }

private:
    const juce::Typeface::Ptr source;
    const float thickness; // that is added to the lines of a glyph, in proportion to the height
};

juce::Typeface::Ptr make (const char* family, const char* style, const EmbeddedFile& file, float extraThickness = 0.0f)
{
    return *new RenamedTypeface (family, style, file, extraThickness);
}
} // namespace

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

    return font.getTypefaceName().startsWith ("Source") ? getMonospacedFont (font.getHeight()) : font.boldened();
}

} // namespace orva
