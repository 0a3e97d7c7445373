#pragma once

#include "markdown/providers/ImageProvider.h"

#include <set>

namespace orva
{

/** Pictures from the web, which are kept in a folder. Waits up to five seconds for a new one. */
class MarkdownParser::URLImageProvider : public ImageProvider
{
public:
    URLImageProvider (MarkdownParser* parser, const juce::File& folder) : ImageProvider (parser), imageDirectory (folder) {}

    int getPriority() const override            { return 3; }
    juce::Identifier getId() const override     { return "URLImageProvider"; }
    PagePicture getPicture (const MarkdownLink&) override;

    /** The file of such a picture, which may have to be fetched. No file when there is none. */
    juce::File getFile (const MarkdownLink&);

    std::unique_ptr<ImageProvider> clone (MarkdownParser* newParent) const override
    {
        return std::make_unique<URLImageProvider> (newParent, imageDirectory);
    }

private:
    static bool download (const juce::String& address, const juce::File&);

    const juce::File imageDirectory;
    std::set<juce::String> missing;     // are not waited for again
};

} // namespace orva
