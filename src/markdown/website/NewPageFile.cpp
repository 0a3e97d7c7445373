#include "markdown/website/NewPageFile.h"
#include "base/system/FileReplacement.h"
#include "markdown/links/MarkdownLink.h"

namespace orva
{

static constexpr auto defaultAuthor = "Orva";

juce::File createNewPageFile (const juce::File& requested)
{
    const auto name = requested.getFileNameWithoutExtension();
    const auto folder = requested.getParentDirectory();
    const auto file = folder.getChildFile (name + ".md");

    if (file.existsAsFile())
        return file;

    const auto keyword = name.equalsIgnoreCase ("readme") ? MarkdownLink::prettifyTitle (folder.getFileName()) : name;
    juce::String text;
    text << "---\n"
         << "keywords: " << keyword << "\n"
         << "summary:  Please enter a brief description.\n"
         << "author:   " << defaultAuthor << "\n"
         << "modified: " << juce::Time::getCurrentTime().formatted ("%d.%m.%Y") << "\n"
         << "---\n"
         << "  \n"
         << "![warning](/images/icon_warning:64px)  \n"
         << "> Oops, this document has not been created yet. Luckily, you can help out. If you want to learn how to contribute to the documentation, "
            "please visit [this site](glossary/contributing#contributing) to learn more.  \n";

    folder.createDirectory();
    replaceFileWithText (file, text);
    return file;
}

} // namespace orva
