#pragma once

#include "base/text/InstalledGlyphs.h"

namespace orva
{

/** A typeface from memory, under the name that presets and scripts know it by, whatever its file says. Characters that the file lacks are those
    of an installed font: JUCE would draw a box for each. */
class RenamedTypeface : public juce::Typeface
{
public:
    /** Without a name it has its own. Null when the bytes are no font.
        @param extraThickness   is added to the lines of its glyphs, in proportion to the height */
    static Ptr create (const void* data, size_t size, const juce::String& family = {}, const juce::String& style = {}, float extraThickness = 0.0f);

    /** The font in other styles. JUCE looks for them among the installed fonts, and draws with a wholly different one when a typeface is from
        memory: that one is drawn thicker and slanted here. */
    static juce::Font withStyle (const juce::Font&, bool isBold, bool isItalic);

    ~RenamedTypeface() override;

    float getAscent() const override                            { return source->getAscent(); }
    float getDescent() const override                           { return source->getDescent(); }
    float getHeightToPointsFactor() const override              { return source->getHeightToPointsFactor(); }
    bool isHinted() const override                              { return source->isHinted(); }

    float getStringWidth (const juce::String&) override;
    void getGlyphPositions (const juce::String&, juce::Array<int>& glyphs, juce::Array<float>& xOffsets) override;
    bool getOutlineForGlyph (int glyph, juce::Path&) override;

private:
    struct Characters;

    RenamedTypeface (Ptr, const juce::String& family, const juce::String& style, std::shared_ptr<const Characters>, float extraThickness, float slant = 0.0f);

    /** The glyph of another font for a character that the source lacks; null for all others, and for those that no font has. */
    const installedGlyphs::Glyph* findReplacement (juce::juce_wchar) const;
    float getReplacementWidth (const installedGlyphs::Glyph&) const;

    const Ptr source;       // its glyphs have the numbers of their characters
    const std::shared_ptr<const Characters> characters;
    const float thickness, slant;
};

} // namespace orva
