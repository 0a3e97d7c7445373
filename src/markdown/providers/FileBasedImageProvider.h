#pragma once

#include "markdown/providers/ImageProvider.h"

namespace orva
{

/** Pictures and drawings below a folder. */
class MarkdownParser::FileBasedImageProvider : public ImageProvider
{
public:
    FileBasedImageProvider (MarkdownParser* parser, const juce::File& root) : ImageProvider (parser), rootDirectory (root) {}

    int getPriority() const override            { return 1; }
    juce::Identifier getId() const override     { return "FileBasedImageProvider"; }
    PagePicture getPicture (const MarkdownLink&) override;

    std::unique_ptr<ImageProvider> clone (MarkdownParser* newParent) const override
    {
        return std::make_unique<FileBasedImageProvider> (newParent, rootDirectory);
    }

    static PagePicture readFile (const MarkdownLink&, const juce::File&);

private:
    const juce::File rootDirectory;
};

} // namespace orva
