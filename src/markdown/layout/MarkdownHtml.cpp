#include "markdown/layout/MarkdownHtml.h"
#include "base/text/EmbeddedFonts.h"
#include "markdown/text/ReplaceAll.h"

namespace orva
{

juce::String markdownHtml::createHtmlTag (const juce::String& content, const juce::String& tag, const juce::String& attributes)
{
    juce::String html;
    html << "<" << tag << (attributes.isNotEmpty() ? " " : "") << attributes << ">" << content << "</" << tag << ">\n";
    return html;
}

/** Without the line end, which would be a blank before the next comma */
static juce::String createInlineTag (const juce::String& content, const juce::String& tag, const juce::String& attributes = {})
{
    return markdownHtml::createHtmlTag (content, tag, attributes).dropLastCharacters (1);
}

juce::String markdownHtml::styledTextToHtml (const juce::AttributedString& text, int& linkCounter)
{
    const auto codeFace = EmbeddedFonts::getMonospaced()->getName();
    juce::MemoryOutputStream html;
    auto position = text.getText().getCharPointer();

    for (int i = 0; i < text.getNumAttributes(); ++i)
    {
        const auto& run = text.getAttribute (i);
        const auto isCode = run.font.getTypefaceName() == codeFace;
        const juce::String written (position, (size_t) run.range.getLength());
        const auto content = replaceAll (isCode ? replaceAll (replaceAll (written, "&", "&amp;"), "<", "&lt;") : written, "\n", "<br>");     // other text may hold tags
        position += run.range.getLength();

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
