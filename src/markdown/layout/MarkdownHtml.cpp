#include "markdown/layout/MarkdownHtml.h"
#include "base/text/EmbeddedFonts.h"
#include "base/text/ReplaceAll.h"
#include "markdown/providers/PagePicture.h"

namespace orva
{

juce::String markdownHtml::createHtmlTag (const juce::String& content, const juce::String& tag, const juce::String& attributes)
{
    juce::String html;
    html << "<" << tag << (attributes.isNotEmpty() ? " " : "") << attributes << ">" << content << "</" << tag << ">\n";
    return html;
}

/** A tag within a line. It has no line end, which would be a blank before the next comma. */
static juce::String createInlineTag (const juce::String& content, const juce::String& tag, const juce::String& attributes = {})
{
    return markdownHtml::createHtmlTag (content, tag, attributes).dropLastCharacters (1);
}

juce::String markdownHtml::escape (const juce::String& text)
{
    return replaceAll (replaceAll (replaceAll (text, "&", "&amp;"), "<", "&lt;"), "\"", "&quot;");
}

juce::String markdownHtml::createAttribute (const char* name, const juce::String& value)
{
    return juce::String (name) + "=\"" + escape (value) + "\"";
}

juce::String markdownHtml::createImageTag (const MarkdownLink& link, const juce::String& source)
{
    static constexpr auto fullWidth = 2000.0;
    auto width = fullWidth;

    if (link.getExtraData().isNotEmpty())
    {
        const auto size = PagePicture::parseSize (link.getExtraData());
        width = juce::jmin (fullWidth, size > 0.0 ? size : -size * fullWidth);
    }

    juce::String attributes;

    if (width < fullWidth)
        attributes << "style=\"max-width:" << (width <= 1.0 ? juce::String (juce::roundToInt (width * 100.0)) + "%"
                                                            : juce::String (juce::roundToInt (width)) + "px") << ";\" ";

    return createHtmlTag ({}, "img", attributes + createAttribute ("src", source.isNotEmpty() ? source : link.toString (MarkdownLink::Format::HtmlHref)));
}

/** "&amp;" and "&#8364;" */
static bool isEntity (std::string_view text)
{
    const auto end = text.find_first_not_of ("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789#", 1);
    return end != std::string_view::npos && end > 2 && text[end] == ';';
}

/** @param tags    those of the page; null for code, where all is text */
static juce::String escapeText (std::string_view text, const HtmlTags* tags)
{
    juce::MemoryOutputStream html;

    for (size_t i = 0; i < text.size(); ++i)
    {
        const auto rest = text.substr (i);

        if (const auto tagLength = text[i] == '<' && tags != nullptr ? tags->getTagLength (rest) : 0; tagLength > 0)
        {
            html.write (rest.data(), tagLength);
            i += tagLength - 1;
        }
        else if (text[i] == '<')
            html << "&lt;";
        else if (text[i] == '&' && (tags == nullptr || ! isEntity (rest.substr (0, 40))))
            html << "&amp;";
        else if (text[i] == '\n')
            html << "<br>";
        else if (rest.starts_with ("{LINK"))
            html << "&#123;";       // no link of ours
        else
            html << text[i];
    }

    return html.toUTF8();
}

juce::String markdownHtml::styledTextToHtml (const juce::AttributedString& text, int& linkCounter, const HtmlTags& tags)
{
    const auto codeFace = EmbeddedFonts::getMonospaced()->getName();
    juce::MemoryOutputStream html;
    auto position = text.getText().getCharPointer();

    for (int i = 0; i < text.getNumAttributes(); ++i)
    {
        const auto& run = text.getAttribute (i);
        const auto isCode = run.font.getTypefaceName() == codeFace;
        const auto start = position;
        position += run.range.getLength();

        const auto content = escapeText ({ start.getAddress(), (size_t) (position.getAddress() - start.getAddress()) }, isCode ? nullptr : &tags);

        if (run.font.isUnderlined())
            html << createInlineTag (content, "a", "href=\"{LINK" + juce::String (linkCounter++) + "}\"");
        else if (run.font.isBold())
            html << createInlineTag (content, "b");
        else if (run.font.isItalic())
            html << createInlineTag (content, "i");
        else if (isCode)
            html << createInlineTag (content, "code");
        else
            html << content;
    }

    return html.toUTF8();
}

} // namespace orva
