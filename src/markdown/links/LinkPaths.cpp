#include "markdown/links/LinkPaths.h"
#include "base/icons/PathFactory.h"
#include "markdown/links/MarkdownFiles.h"

namespace orva
{

static constexpr auto sortingDigits = "0123456789";

static juce::StringArray splitPath (const juce::String& path)
{
    auto names = juce::StringArray::fromTokens (path, "/", "");
    names.removeEmptyStrings();
    return names;
}

/** Writes a character that means something else in a link, such as "%23" for "#". */
static juce::String encodeCharacter (char character)
{
    return "%" + juce::String::toHexString ((juce::uint8) character).paddedLeft ('0', 2);
}

/** Links have no "#" and no ".md" in their paths. */
static juce::String normalise (const juce::String& path)
{
    // A page "http.md" is no web address.
    auto id = PathFactory::normaliseUrlToId ((path.startsWith ("http") ? "/" : "") + path.replace ("#", encodeCharacter ('#')));

    while (id.contains (".md"))
        id = id.replace (".md", {});

    return id.startsWithChar ('/') ? id : "/" + id;
}

static juce::String withoutEnding (const juce::String& fileName)
{
    return fileName.endsWithIgnoreCase (".md") ? fileName.dropLastCharacters (3) : fileName;
}

/** Names such as "808" and "???", of which nothing would be left, keep their characters, encoded. */
static juce::String normaliseName (const juce::String& name)
{
    if (const auto id = normalise ("/" + name); id.length() > 1)
        return id.substring (1);

    auto id = withoutEnding (name).toLowerCase();

    for (const auto character : { ' ', '(', ')', '[', ']', ':', ',', ';', '?' })
        id = id.replace (juce::String::charToString ((juce::juce_wchar) character), encodeCharacter (character));

    return id;
}

juce::String linkPaths::create (const juce::String& relativePath)
{
    auto path = relativePath.replaceCharacter ('\\', '/');

    for (auto next = decode (path); next != path; next = decode (path))
        path = next;

    // Numbers in a link stay, but "/01 Intro.md" is "01 Intro.md".
    if (path.startsWithChar ('/'))
    {
        if (normalise (path) == relativePath && ! relativePath.endsWith ("/readme"))
            return relativePath;

        path = path.trimCharactersAtStart ("/");
    }

    auto names = splitPath (path);

    // The page of the folder that it is in
    if (const auto last = names[names.size() - 1]; last.equalsIgnoreCase ("readme.md") || last.equalsIgnoreCase ("readme"))
        names.remove (names.size() - 1);

    // The page "knob.png.md" is no picture.
    if (const auto last = names[names.size() - 1], name = withoutEnding (last); name != last && markdownFiles::isPicture (name))
        names.set (names.size() - 1, name.replaceCharacter ('.', '-'));

    if (const auto id = normalise (names.joinIntoString ("/")); splitPath (id).size() == names.size())
        return id;

    juce::String ids;

    for (const auto& name : names)
        ids << "/" << normaliseName (name);

    return ids.isNotEmpty() ? ids : "/";
}

/** "set-up" for "02-set-up" */
static juce::String removeNumber (const juce::String& name)
{
    const auto rest = name.trimCharactersAtStart (sortingDigits).trimCharactersAtStart ("-");
    return rest.isEmpty() || rest.startsWithChar ('.') ? name : rest;
}

juce::String linkPaths::withoutNumbers (const juce::String& path)
{
    juce::String result;

    for (const auto& name : splitPath (path))
        result << "/" << removeNumber (name);

    return result;
}

bool linkPaths::isSame (const juce::String& path, const juce::String& other)
{
    const auto names = splitPath (path), others = splitPath (other);

    for (int i = 0; i < names.size(); ++i)
        if (names[i] != others[i] && names[i] != removeNumber (others[i]) && removeNumber (names[i]) != others[i])
            return false;

    return names.size() == others.size();
}

//==============================================================================
juce::String linkPaths::decode (const juce::String& text)
{
    if (! text.containsChar ('%'))
        return text;

    const auto source = text.toStdString();
    std::string bytes;

    for (size_t i = 0; i < source.size(); ++i)
    {
        const auto digits = source[i] == '%' ? source.substr (i + 1, 2) : std::string();
        const auto isEncoded = digits.size() == 2 && std::isxdigit ((unsigned char) digits[0]) && std::isxdigit ((unsigned char) digits[1]);
        const auto value = isEncoded ? (char) std::stoi (digits, nullptr, 16) : '\0';

        // These would divide the path, or end it.
        const auto isPart = isEncoded && (unsigned char) value >= ' ' && value != 127 && value != '/' && value != '\\';
        bytes += isPart ? value : source[i];
        i += isPart ? 2 : 0;
    }

    return juce::CharPointer_UTF8::isValidString (bytes.data(), (int) bytes.size()) ? juce::String::fromUTF8 (bytes.data(), (int) bytes.size()) : text;
}

juce::String linkPaths::encode (const juce::String& text)
{
    static const juce::String special ("%#?\"<>\\&{}");
    juce::String result;

    for (auto character = text.getCharPointer(); ! character.isEmpty(); ++character)
        result << (*character <= ' ' || special.containsChar (*character) ? encodeCharacter ((char) *character) : juce::String::charToString (*character));

    return result;
}

juce::String linkPaths::getTitle (const juce::String& fileName)
{
    auto title = withoutEnding (fileName);

    if (title.length() > 3 && title.substring (0, 2).containsOnly (sortingDigits) && title[2] == ' ')
        title = title.substring (3);

    return title;
}

int linkPaths::getNumber (const juce::String& fileName)
{
    constexpr int mostDigits = 9;
    const auto digits = fileName.initialSectionContainingOnly (sortingDigits);
    return digits.isNotEmpty() && digits.length() <= mostDigits && fileName[digits.length()] == ' ' ? digits.getIntValue() : -1;
}

} // namespace orva
