#include "markdown/links/MarkdownFiles.h"

namespace orva
{
namespace
{

juce::StringArray splitLinkPath (const juce::String& path)
{
    auto segments = juce::StringArray::fromTokens (path, "/", "");
    segments.removeEmptyStrings();
    return segments;
}

bool staysInside (const juce::StringArray& segments)
{
    return ! segments.contains ("..") && ! segments.contains (".");
}

/** juce::File::getChildFile takes "~name" for the home of a user. */
juce::File getEntry (const juce::File& folder, const juce::String& name)
{
    return juce::File (juce::File::addTrailingSeparator (folder.getFullPathName()) + name);
}

/** Whether a link's path names this file or folder so: see PathFactory::normaliseUrlToId, which made the path. */
bool isNamed (const juce::String& name, const juce::String& id)
{
    static const juce::String dropped ("()[]:,;?");
    auto wanted = id.getCharPointer();

    for (auto actual = name.getCharPointer(); ! actual.isEmpty(); ++actual)
    {
        if (dropped.containsChar (*actual))
            continue;

        const auto character = *actual == ' ' ? '-' : juce::CharacterFunctions::toLowerCase (*actual);

        if (character != juce::CharacterFunctions::toLowerCase (wanted.getAndAdvance()))
            return false;
    }

    return wanted.isEmpty();
}

juce::File findEntry (const juce::File& folder, const juce::String& id)
{
    const auto exact = getEntry (folder, id);

    if (exact.exists())
        return exact;

    for (const auto& entry : juce::RangedDirectoryIterator (folder, false, "*", juce::File::findFilesAndDirectories))
    {
        const auto name = entry.getFile().getFileName();

        if (isNamed (name, id) || isNamed (name.trimCharactersAtStart ("0123456789 "), id))
            return entry.getFile();
    }

    return {};
}

juce::File findPage (const juce::File& folder, const juce::String& id)
{
    const auto found = findEntry (folder, id + ".md");
    return found != juce::File() || ! id.containsChar ('.') ? found : findEntry (folder, id.upToLastOccurrenceOf (".", false, false) + ".md");
}

} // namespace

juce::File markdownFiles::find (const juce::File& root, const juce::String& path)
{
    const auto segments = splitLinkPath (path);

    if (! staysInside (segments))
        return {};

    auto file = root;

    for (int i = 0; i < segments.size() && file != juce::File(); ++i)
    {
        const auto folder = file;
        file = findEntry (folder, segments[i]);

        if (file == juce::File() && i == segments.size() - 1)
            file = findPage (folder, segments[i]);
    }

    return file;
}

juce::File markdownFiles::getBelow (const juce::File& root, const juce::String& path)
{
    const auto segments = splitLinkPath (path);
    return staysInside (segments) ? getEntry (root, segments.joinIntoString ("/")) : juce::File();
}

} // namespace orva
