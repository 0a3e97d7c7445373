#include "markdown/layout/HtmlTags.h"

namespace orva
{
namespace
{

struct Tag
{
    std::string_view writtenName;
    std::string name;               // in small letters
    bool isEnd = false;
    bool hasAttributes = false;
    size_t length = 0;              // 0: it has no end
};

/** Reads "<name ...>" and "</name>" */
Tag readTag (std::string_view text)
{
    Tag tag;
    tag.isEnd = text.substr (1, 1) == "/";

    const auto start = tag.isEnd ? size_t (2) : size_t (1);
    auto end = start;

    while (end < text.size() && std::isalnum ((unsigned char) text[end]))
        ++end;

    const auto close = std::min (text.find_first_of ("<>", end), text.size());
    const auto assignment = text.substr (end, close - end).find ('=');
    tag.writtenName = text.substr (start, end - start);
    tag.hasAttributes = assignment != std::string_view::npos && std::isalnum ((unsigned char) text[end + assignment - 1]);

    for (const auto character : tag.writtenName)
        tag.name += (char) std::tolower ((unsigned char) character);

    // "<a@b.c>" is none, but "<br/>" is.
    const auto isWhole = close < text.size() && text[close] == '>' && (end == close || text[end] == ' ' || text[end] == '/');
    tag.length = isWhole && ! tag.name.empty() ? close + 1 : 0;
    return tag;
}

bool isListed (const char* names, const std::string& name)
{
    return std::string_view (names).find (" " + name + " ") != std::string_view::npos;
}

constexpr auto elements = " a abbr address article aside audio b bdi bdo big blockquote body button canvas caption center cite code col colgroup data datalist dd del details dfn dialog"
                          " div dl dt em embed fieldset figcaption figure font footer form h1 h2 h3 h4 h5 h6 head header i iframe img input ins kbd label legend li link main map mark menu"
                          " meta meter nav noscript object ol optgroup option output param picture pre progress q s samp script section select small source span strike strong style sub"
                          " summary sup svg table tbody td template textarea tfoot th thead time title tr track tt u ul var video ";

constexpr auto elementsWithoutEnd = " br hr p wbr ";

} // namespace

HtmlTags::HtmlTags (const juce::String& page)
{
    const std::string_view text (page.toRawUTF8(), page.getNumBytesAsUTF8());

    for (auto next = text.find ('<'); next != std::string_view::npos; next = text.find ('<', next + 1))
        if (const auto tag = readTag (text.substr (next)); tag.length > 0)
            (tag.isEnd ? closed : opened).insert (tag.name);
}

size_t HtmlTags::getTagLength (std::string_view text) const
{
    if (text.starts_with ("<!--"))
    {
        const auto end = text.find ("-->");
        return end != std::string_view::npos ? end + 3 : 0;
    }

    const auto tag = readTag (text);

    // Keys have capitals: "<P>"
    const auto standsAlone = isListed (elementsWithoutEnd, tag.name) && (tag.name != "p" || tag.writtenName == "p" || closed.contains (tag.name));
    const auto hasPartner = isListed (elements, tag.name) && (tag.hasAttributes || (tag.isEnd ? opened : closed).contains (tag.name));
    return standsAlone || hasPartner ? tag.length : 0;
}

} // namespace orva
