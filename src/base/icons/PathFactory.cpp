#include "base/icons/PathFactory.h"
#include "base/text/CharacterClass.h"

namespace orva
{

/** The number of the first page or folder in the path that has one, such as "/02 " */
static juce::String findNumber (const juce::String& path)
{
    const auto isDigit = [] (juce::juce_wchar character) { return character >= '0' && character <= '9'; };

    for (auto c = path.getCharPointer(); ! c.isEmpty(); ++c)
        if (*c == '/' && isDigit (c[1]) && isDigit (c[2]) && c[3] == ' ')
            return { c, 4 };

    return {};
}

juce::String PathFactory::normaliseUrlToId (const juce::String& url)
{
    if (url.startsWith ("http"))
        return url;

    auto id = url.replaceCharacter ('\\', '/').trimCharactersAtStart ("0123456789 ").removeCharacters ("()[]");

    if (const auto number = findNumber (id); number.isNotEmpty())
        id = id.replace (number, "/");

    id = id.removeCharacters ("():,;?");

    if (id.endsWithChar ('/'))
        id = id.dropLastCharacters (1);

    id = id.replace (".md", "").replaceCharacter (' ', '-');

    // Of pages, only the letters of English: others are parts of addresses that people have.
    return id.startsWithChar ('#') ? CharacterClass::toLowerCase (id) : id.toLowerCase();
}

juce::Path PathFactory::createOutline (const char* line, float thickness)
{
    juce::Path centre, outline;
    centre.restoreFromString (line);
    juce::PathStrokeType (thickness, juce::PathStrokeType::curved, juce::PathStrokeType::rounded).createStrokedPath (outline, centre);
    return outline;
}

juce::Path PathFactory::createFrom (std::span<const Icon> icons, const juce::String& name) const
{
    const auto id = normaliseUrlToId (name);
    juce::Path path;

    for (auto& icon : icons)
    {
        ids.addIfNotAlreadyThere (icon.id);

        if (id == icon.id)
            path = icon.create();
    }

    return path;
}

} // namespace orva
