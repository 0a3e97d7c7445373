#include "markdown/providers/FileBasedImageProvider.h"
#include "base/checked/CheckedInput.h"

namespace orva
{

PagePicture MarkdownParser::FileBasedImageProvider::readFile (const MarkdownLink& link, const juce::File& file)
{
    const auto name = file.getFullPathName() + juce::String (file.getLastModificationTime().toMilliseconds());
    return read (link, name, [&] { return checked::openFile (file); });
}

PagePicture MarkdownParser::FileBasedImageProvider::getPicture (const MarkdownLink& link)
{
    return link.fileExists (rootDirectory) ? readFile (link, link.toFile (MarkdownLink::FileKind::ImageFile, rootDirectory)) : PagePicture();
}

} // namespace orva
