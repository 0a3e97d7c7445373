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
    juce::Image getImage (const MarkdownLink&, float width) override;

    std::unique_ptr<ImageProvider> clone (MarkdownParser* newParent) const override
    {
        return std::make_unique<FileBasedImageProvider> (newParent, rootDirectory);
    }

    /** A picture from a file, which the process keeps for the next time. */
    static juce::Image loadImage (const juce::File&);

private:
    const juce::File rootDirectory;
};

} // namespace orva
