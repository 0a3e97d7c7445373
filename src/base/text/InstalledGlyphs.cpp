#include "base/text/InstalledGlyphs.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <map>
#include <memory>
#include <mutex>
#include <string>

namespace orva
{
namespace
{

using installedGlyphs::Glyph;
using installedGlyphs::Style;

template <auto destroy>
struct Destroy
{
    template <typename Type>
    void operator() (Type* object) const    { destroy (object); }
};

using Pattern = std::unique_ptr<FcPattern, Destroy<FcPatternDestroy>>;
using CharSet = std::unique_ptr<FcCharSet, Destroy<FcCharSetDestroy>>;
using Face = std::unique_ptr<FT_FaceRec_, Destroy<FT_Done_Face>>;

/** The font that suits a character best, by the user's own settings. It may lack the character all the same. */
Pattern matchFont (juce::juce_wchar character, Style style)
{
    const CharSet characters (FcCharSetCreate());
    FcCharSetAddChar (characters.get(), (FcChar32) character);

    const Pattern wanted (FcPatternCreate());
    FcPatternAddCharSet (wanted.get(), FC_CHARSET, characters.get());
    FcPatternAddString (wanted.get(), FC_FAMILY, (const FcChar8*) (style == Style::monospaced ? "monospace" : "sans-serif"));
    FcPatternAddInteger (wanted.get(), FC_WEIGHT, style == Style::bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddBool (wanted.get(), FC_OUTLINE, FcTrue);
    FcPatternAddBool (wanted.get(), FC_COLOR, FcFalse);
    FcConfigSubstitute (nullptr, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute (wanted.get());

    FcResult result;
    return Pattern (FcFontMatch (nullptr, wanted.get(), &result));
}

juce::Path createPath (FT_Outline& outline, float unitsPerEm)
{
    struct Target
    {
        juce::Point<float> scaled (const FT_Vector* point) const    { return { (float) point->x / unitsPerEm, (float) -point->y / unitsPerEm }; }

        juce::Path path;
        const float unitsPerEm;
    };

    using Points = const FT_Vector*;
    static constexpr auto get = [] (void* target) -> Target& { return *static_cast<Target*> (target); };

    static const FT_Outline_Funcs functions {
        [] (Points to, void* t)                             { get (t).path.closeSubPath(); get (t).path.startNewSubPath (get (t).scaled (to)); return 0; },
        [] (Points to, void* t)                             { get (t).path.lineTo (get (t).scaled (to)); return 0; },
        [] (Points control, Points to, void* t)             { get (t).path.quadraticTo (get (t).scaled (control), get (t).scaled (to)); return 0; },
        [] (Points first, Points second, Points to, void* t) { get (t).path.cubicTo (get (t).scaled (first), get (t).scaled (second), get (t).scaled (to)); return 0; },
        0, 0
    };

    Target target { {}, unitsPerEm };
    FT_Outline_Decompose (&outline, &functions, &target);
    target.path.closeSubPath();
    return target.path;
}

/** All glyphs that were ever asked for */
class KnownGlyphs
{
public:
    KnownGlyphs()       { FT_Init_FreeType (&library); }

    const Glyph* find (juce::juce_wchar character, Style style)
    {
        const std::scoped_lock sl (lock);
        const auto [known, isNew] = glyphs.try_emplace ({ style, character });

        if (isNew)
            known->second = load (character, style);

        return known->second.get();
    }

private:
    std::unique_ptr<const Glyph> load (juce::juce_wchar character, Style style)
    {
        // Neighbours look alike, and needn't be searched for.
        auto& face = faceOfBlock[{ style, character / 256 }];

        if (face == nullptr || FT_Get_Char_Index (face, (FT_ULong) character) == 0)
            face = openFont (character, style);

        const auto index = face != nullptr ? FT_Get_Char_Index (face, (FT_ULong) character) : 0;

        if (index == 0 || FT_Load_Glyph (face, index, FT_LOAD_NO_SCALE | FT_LOAD_NO_BITMAP | FT_LOAD_NO_HINTING) != 0 || face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
            return nullptr;

        const auto unitsPerEm = (float) face->units_per_EM;
        return std::make_unique<const Glyph> (createPath (face->glyph->outline, unitsPerEm), (float) face->glyph->metrics.horiAdvance / unitsPerEm);
    }

    FT_Face openFont (juce::juce_wchar character, Style style)
    {
        const auto font = matchFont (character, style);
        FcChar8* file = nullptr;
        auto index = 0;

        if (library == nullptr || font == nullptr || FcPatternGetString (font.get(), FC_FILE, 0, &file) != FcResultMatch)
            return nullptr;

        FcPatternGetInteger (font.get(), FC_INDEX, 0, &index);
        const auto [known, isNew] = faces.try_emplace ({ (const char*) file, index });

        if (FT_Face face; isNew && FT_New_Face (library, (const char*) file, index, &face) == 0)
            known->second.reset (face);

        return known->second.get();
    }

    std::mutex lock;
    FT_Library library = nullptr;
    std::map<std::pair<std::string, int>, Face> faces;                              // by file
    std::map<std::pair<Style, juce::juce_wchar>, FT_Face> faceOfBlock;
    std::map<std::pair<Style, juce::juce_wchar>, std::unique_ptr<const Glyph>> glyphs;
};

} // namespace

const Glyph* installedGlyphs::find (juce::juce_wchar character, Style style)
{
    static KnownGlyphs known;
    return known.find (character, style);
}

} // namespace orva
