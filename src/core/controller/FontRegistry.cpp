#include "core/controller/FontRegistry.h"
#include "base/debug/ScriptComplaint.h"
#include "base/text/EmbeddedFonts.h"
#include "base/text/RenamedTypeface.h"

namespace orva
{

void FontRegistry::loadCustomFonts (const juce::ValueTree& fontData)
{
    for (const auto& font : fontData)
    {
        const auto* data = font["Data"].getBinaryData();

        if (data == nullptr)
            return;

        if (auto typeface = RenamedTypeface::create (data->getData(), data->getSize()))
            customFonts.push_back ({ typeface, font["FontId"].toString() });
    }
}

/** Another font of the system takes the place of one that it hasn't. */
static void complainIfMissing (const FontRegistry& fonts, const juce::String& name)
{
    const auto isPlaceholder = name.isEmpty() || name.startsWithChar ('<');      // of JUCE, such as <Sans-Serif>

    if (isPlaceholder || ! ScriptComplaint::isListening())
        return;

    static const auto systemFonts = juce::Font::findAllTypefaceNames();     // reads all font files

    if (systemFonts.contains (name))
        return;

    ScriptComplaint::add ([&]
    {
        juce::StringArray names { "Default", "Oxygen", "Source Code Pro" };
        fonts.fillWithCustomFonts (names);
        return "There is no font " + name.quoted() + suggestName (name, names);
    });
}

/** JUCE draws with another font where a name is unknown, but has neither its height, so that texts stand too low, nor its styles. */
static juce::Font makeSystemFont (const juce::String& name, float size)
{
    const juce::Font font (name, size, juce::Font::plain);
    return font.getTypefacePtr()->getName().isNotEmpty() ? font : juce::Font (size);
}

juce::Font FontRegistry::getFontFromString (juce::String name, float size) const
{
    if (name == "Default")
        return globalFont;

    for (const auto& font : customFonts)
        if (font.id.isNotEmpty() && font.id == name)
            return juce::Font (font.typeface).withHeight (size);

    const auto isBold = name.contains (" Bold"), isItalic = name.contains (" Italic");
    name = name.replace (" Bold", {}).replace (" Italic", {});

    // Ours are in no system.
    if (name == "Oxygen")
        return isBold ? EmbeddedFonts::getBoldFont (size) : EmbeddedFonts::getRegularFont (size);

    if (name == "Source Code Pro")
        return isBold ? EmbeddedFonts::getMonospacedBoldFont (size) : EmbeddedFonts::getMonospacedFont (size);

    const auto custom = std::find_if (customFonts.begin(), customFonts.end(), [&] (auto& font) { return font.getName() == name; });
    const auto result = custom != customFonts.end() ? juce::Font (custom->typeface).withHeight (size) : makeSystemFont (name, size);

    if (custom == customFonts.end())
        complainIfMissing (*this, name);

    return isBold || isItalic ? RenamedTypeface::withStyle (result, isBold, isItalic) : result;
}

void FontRegistry::setGlobalFont (const juce::String& name)
{
    globalFont = name.isNotEmpty() ? getFontFromString (name, 14.0f)
                                   : juce::Font (juce::Font::getDefaultSansSerifFontName(), 13.0f, juce::Font::plain);
}

void FontRegistry::fillWithCustomFonts (juce::StringArray& names) const
{
    for (const auto& font : customFonts)
        names.addIfNotAlreadyThere (font.getName());
}

} // namespace orva
