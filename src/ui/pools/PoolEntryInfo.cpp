#include "ui/pools/PoolEntryInfo.h"

#include "markdown/providers/ImageProvider.h"

namespace orva
{

static constexpr int infoWidth = 256, infoMargin = 10;

class PoolEntryInfo::PreviewProvider : public MarkdownParser::ImageProvider
{
public:
    PreviewProvider (MarkdownParser* parser, GetPreview p) : ImageProvider (parser), getPreview (std::move (p)) {}

    int getPriority() const override                                                { return 2; }
    PagePicture getPicture (const MarkdownLink&) override                           { return PagePicture::fromImage (getPreview (infoWidth - 2 * infoMargin)); }
    std::unique_ptr<ImageProvider> clone (MarkdownParser* newParent) const override { return std::make_unique<PreviewProvider> (newParent, getPreview); }
    juce::Identifier getId() const override                                         { return "PoolPreviewImageProvider"; }

private:
    const GetPreview getPreview;
};

PoolEntryInfo::PoolEntryInfo (const PoolHelpers::Reference& reference, const juce::var& metadata, GetPreview getPreview)
{
    MarkdownStyleData style;
    style.fontSize = 14.0f;
    style.textColour = juce::Colours::white;
    page.setStyleData (style);

    // An entry that isn't loaded has nothing to tell.
    if (getPreview != nullptr)
    {
        page.setImageProvider (std::make_unique<PreviewProvider> (&page, std::move (getPreview)));
        page.setNewText (createText (reference, metadata));
        page.parse();
    }

    setSize (infoWidth, (int) std::ceil (page.getHeightForWidth (infoWidth - 2 * infoMargin)) + 2 * infoMargin);
}

PoolEntryInfo::~PoolEntryInfo()
{
    if (onClose != nullptr)
        onClose();
}

juce::String PoolEntryInfo::createText (const PoolHelpers::Reference& reference, const juce::var& metadata)
{
    static constexpr auto lineBreak = "  \n";
    juce::String text;
    text << "### File" << lineBreak
         << "**File:** " << (reference.isEmbedded() ? "Embedded" : "`" + reference.getFile().getFullPathName() + "`") << lineBreak
         << "**Reference:** `" << reference.getReferenceText() << "`" << lineBreak
         << "**Hashcode:** " << reference.getHashCode() << lineBreak;

    if (auto* object = metadata.getDynamicObject())
    {
        text << "### Metadata" << lineBreak;

        for (const auto& property : object->getProperties())
            text << "**" << property.name.toString() << "**: " << property.value.toString() << lineBreak;
    }

    return text << "### Preview" << lineBreak << "![preview](/images/preview)" << lineBreak;
}

void PoolEntryInfo::paint (juce::Graphics& g)
{
    page.draw (g, getLocalBounds().reduced (infoMargin).toFloat());
}

} // namespace orva
