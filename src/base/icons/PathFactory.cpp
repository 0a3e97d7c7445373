#include "base/icons/PathFactory.h"
#include "base/text/RegexFunctions.h"

namespace orva
{

juce::String PathFactory::normaliseUrlToId (const juce::String& url)
{
    if (url.startsWith ("http"))
        return url;

    auto id = url.replaceCharacter ('\\', '/').trimCharactersAtStart ("0123456789 ").removeCharacters ("()[]");

    // The number of the first numbered page or folder, wherever it stands.
    if (id.containsChar (' '))
        for (const auto& number : RegexFunctions::getFirstMatch ("(\\/[0-9]{2} )", id))
            id = id.replace (number, "/");

    id = id.removeCharacters ("():,;?");

    if (id.endsWithChar ('/'))
        id = id.dropLastCharacters (1);

    return id.replace (".md", "").replaceCharacter (' ', '-').toLowerCase();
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
