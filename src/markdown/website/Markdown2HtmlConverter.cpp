#include "markdown/website/Markdown2HtmlConverter.h"
#include "base/system/FileReplacement.h"
#include "markdown/elements/Element.h"
#include "markdown/layout/MarkdownHtml.h"

namespace orva
{

juce::StringArray Markdown2HtmlConverter::prepareLinks()
{
    juce::StringArray missing;

    for (auto* element : getElements())
        missing.addArray (element->prepareLinksForHtmlExport());

    return missing;
}

/** Puts the links in the place of "{LINK0}", "{LINK1}"... */
static void appendWithLinks (std::string& html, const MarkdownParser::Element& element)
{
    static const std::string placeholder ("{LINK");
    const auto text = element.generateHtml().toStdString();
    size_t start = 0;

    for (auto next = text.find (placeholder); next != std::string::npos; next = text.find (placeholder, next + 1))
    {
        const auto numberStart = next + placeholder.size(), end = text.find_first_not_of ("0123456789", numberStart);

        if (end == numberStart || end == std::string::npos || text[end] != '}')
            continue;

        if (const auto index = juce::String (text.substr (numberStart, end - numberStart)).getIntValue(); index < element.hyperLinks.size())
        {
            html.append (text, start, next - start);
            html += markdownHtml::escape (element.hyperLinks[index].url.toString (MarkdownLink::Format::HtmlHref)).toStdString();
            start = end + 1;
        }
    }

    html.append (text, start);
}

juce::String Markdown2HtmlConverter::createHtml() const
{
    std::string html;

    for (auto* element : getElements())
        appendWithLinks (html, *element);

    return juce::String::fromUTF8 (html.data(), (int) html.size());
}

bool Markdown2HtmlConverter::writeToFile (const juce::File& file, const juce::String& header, const juce::String& footer) const
{
    return file.getParentDirectory().createDirectory().wasOk() && replaceFileWithText (file, header + createHtml() + footer);
}

} // namespace orva
