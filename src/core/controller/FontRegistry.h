#pragma once

#include <vector>
#include <juce_data_structures/juce_data_structures.h>
#include <juce_graphics/juce_graphics.h>

namespace orva
{

/** The fonts that an instrument brings along, and the lookup of every font by its name. Message thread. */
class FontRegistry
{
public:
    /** Makes a typeface of the "Data" of each child, known by its "FontId" when it has one. Ends at the first child without
        binary data. */
    void loadCustomFonts (const juce::ValueTree& fontData);

    /** "Default" is the global font as it is. " Bold" and " Italic" within the name ask for that style. A name that no custom
        font has is one of the system's. Where that has none, either, its sans-serif font takes the place. */
    juce::Font getFontFromString (juce::String name, float size) const;

    /** An empty name stands for the platform's sans-serif font. */
    void setGlobalFont (const juce::String& name);
    const juce::Font& getGlobalFont() const noexcept     { return globalFont; }

    /** Adds the names of the custom fonts that the list lacks. */
    void fillWithCustomFonts (juce::StringArray& names) const;

private:
    struct CustomFont
    {
        juce::String getName() const    { return id.isNotEmpty() ? id : typeface->getName(); }

        juce::Typeface::Ptr typeface;
        juce::String id;
    };

    std::vector<CustomFont> customFonts;
    juce::Font globalFont { juce::Font::getDefaultSansSerifFontName(), 13.0f, juce::Font::plain };
};

} // namespace orva
