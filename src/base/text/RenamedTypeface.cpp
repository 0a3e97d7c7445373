#include "base/text/RenamedTypeface.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include <fontconfig/fcfreetype.h>

namespace orva
{

using installedGlyphs::Glyph;

/** The names and measures that stand in the file of a font */
struct RenamedTypeface::Characters
{
    /** Null for bytes that are no font. */
    static std::shared_ptr<const Characters> read (const void* data, size_t size)
    {
        std::shared_ptr<const Characters> characters;
        FT_Library library = nullptr;
        FT_Face face = nullptr;

        if (FT_Init_FreeType (&library) == 0 && FT_New_Memory_Face (library, (const FT_Byte*) data, (FT_Long) size, 0, &face) == 0
             && FT_IS_SCALABLE (face) && face->num_charmaps > 0 && face->ascender > face->descender)
            characters = std::make_shared<const Characters> (*face);

        FT_Done_Face (face);
        FT_Done_FreeType (library);
        return characters;
    }

    explicit Characters (FT_FaceRec_& face)
        : set (FcFreeTypeCharSet (&face, nullptr))
        , emPerHeight ((float) face.units_per_EM / (float) (face.ascender - face.descender))
        , monospacedWidth (FT_IS_FIXED_WIDTH (&face) ? (float) face.max_advance_width / (float) face.units_per_EM : 0.0f)
        , isBold ((face.style_flags & FT_STYLE_FLAG_BOLD) != 0)
    {
    }

    ~Characters()                                   { FcCharSetDestroy (set); }
    bool contain (juce::juce_wchar character) const { return FcCharSetHasChar (set, (FcChar32) character); }

    FcCharSet* const set;
    const float emPerHeight, monospacedWidth;       // the latter is 0 for most
    const bool isBold;
};

juce::Typeface::Ptr RenamedTypeface::create (const void* data, size_t size, const juce::String& family, const juce::String& style, float extraThickness)
{
    auto characters = Characters::read (data, size);

    if (characters == nullptr)
        return nullptr;

    const auto source = createSystemTypefaceFor (data, size);
    return *new RenamedTypeface (source, family.isNotEmpty() ? family : source->getName(), style.isNotEmpty() ? style : source->getStyle(), std::move (characters), extraThickness);
}

RenamedTypeface::RenamedTypeface (Ptr sourceToUse, const juce::String& family, const juce::String& styleName, std::shared_ptr<const Characters> ofSource, float extraThickness,
                                  float slantToUse)
    : juce::Typeface (family, styleName)
    , source (sourceToUse)
    , characters (std::move (ofSource))
    , thickness (extraThickness)
    , slant (slantToUse)
{
}

RenamedTypeface::~RenamedTypeface() = default;

juce::Font RenamedTypeface::withStyle (const juce::Font& font, bool isBold, bool isItalic)
{
    const auto typeface = font.getTypefacePtr();
    const auto* fromMemory = dynamic_cast<const RenamedTypeface*> (typeface.get());

    if (fromMemory == nullptr)
        return font.withStyle ((isBold ? juce::Font::bold : juce::Font::plain) | (isItalic ? juce::Font::italic : juce::Font::plain));

    const auto isBoldAlready = fromMemory->characters->isBold;
    const auto* const style = isBold || isBoldAlready ? (isItalic ? "Bold Italic" : "Bold") : (isItalic ? "Italic" : "Regular");
    const Ptr styled = *new RenamedTypeface (fromMemory->source, font.getTypefaceName(), style, fromMemory->characters,
                                             isBold && ! isBoldAlready ? 0.03f : 0.0f, isItalic ? 0.2f : 0.0f);
    return juce::Font (styled).withHeight (font.getHeight());
}

//==============================================================================
/** Says how text is joined or broken, and draws nothing. */
static bool isInvisible (juce::juce_wchar character) noexcept
{
    const auto isBetween = [character] (juce::juce_wchar first, juce::juce_wchar last) { return character >= first && character <= last; };
    return character == 0xad || isBetween (0x200b, 0x200f) || isBetween (0x2028, 0x202e) || isBetween (0x2060, 0x206f) || isBetween (0xfe00, 0xfe0f) || character == 0xfeff;
}

const Glyph* RenamedTypeface::findReplacement (juce::juce_wchar character) const
{
    using installedGlyphs::Style;
    static const Glyph nothing;

    if (character < 0xa0 || characters->contain (character))
        return nullptr;

    return isInvisible (character) ? &nothing
                                   : installedGlyphs::find (character, characters->monospacedWidth > 0.0f ? Style::monospaced : characters->isBold ? Style::bold : Style::regular);
}

/** Editors of code count columns. */
float RenamedTypeface::getReplacementWidth (const Glyph& glyph) const
{
    const auto column = characters->monospacedWidth;
    const auto width = column > 0.0f && glyph.width > 0.0f ? column * juce::jmax (1.0f, std::round (glyph.width / column)) : glyph.width;
    return width * characters->emPerHeight;
}

void RenamedTypeface::getGlyphPositions (const juce::String& text, juce::Array<int>& glyphs, juce::Array<float>& xOffsets)
{
    source->getGlyphPositions (text, glyphs, xOffsets);
    auto shift = 0.0f;
    auto index = glyphs.size() - text.length();

    for (auto character = text.getCharPointer(); ! character.isEmpty(); ++character, ++index)
    {
        auto& end = xOffsets.getReference (index + 1);

        if (const auto* glyph = findReplacement (*character))
            shift = xOffsets[index] + getReplacementWidth (*glyph) - end;

        end += shift;
    }
}

float RenamedTypeface::getStringWidth (const juce::String& text)
{
    juce::Array<int> glyphs;
    juce::Array<float> xOffsets;
    getGlyphPositions (text, glyphs, xOffsets);
    return xOffsets.getLast();
}

bool RenamedTypeface::getOutlineForGlyph (int glyph, juce::Path& path)
{
    if (const auto* replacement = findReplacement ((juce::juce_wchar) glyph))
    {
        path = replacement->outline;
        path.applyTransform (juce::AffineTransform::scale (characters->emPerHeight));
    }
    else if (! source->getOutlineForGlyph (glyph, path))
    {
        return false;
    }

    // Drawn twice side by side: unlike an outline of its own, that never cuts holes into the glyph.
    if (thickness > 0.0f)
        path.addPath (juce::Path (path), juce::AffineTransform::translation (thickness, 0.0f));

    if (slant > 0.0f)
        path.applyTransform ({ 1.0f, -slant, 0.0f, 0.0f, 1.0f, 0.0f });

    return true;
}

} // namespace orva
