#pragma once

#include "base/icons/PathFactory.h"
#include "markdown/providers/ImageProvider.h"

namespace orva
{

/** Icons, which the rooms above register: "/images/icon_gear" is the first factory's "gear". */
class MarkdownParser::GlobalPathProvider : public ImageProvider
{
public:
    using ImageProvider::ImageProvider;

    int getPriority() const override            { return 5; }
    juce::Identifier getId() const override     { return "GlobalPathProvider"; }
    PagePicture getPicture (const MarkdownLink&) override;

    std::unique_ptr<ImageProvider> clone (MarkdownParser* newParent) const override
    {
        return std::make_unique<GlobalPathProvider> (newParent);
    }

    /** For the whole process. Call it once at the start for each factory; one whose id is known is left out. */
    static void addFactory (std::unique_ptr<PathFactory>);

private:
    static juce::Path findIcon (const juce::String& name);
};

} // namespace orva
