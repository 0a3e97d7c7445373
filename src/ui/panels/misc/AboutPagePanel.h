#pragma once

#include "core/pools/SharedPoolBase.h"
#include "ui/tiles/FloatingTileContent.h"

namespace orva
{

/** Tells the name and the version of the product, over a picture if it has one. */
class AboutPagePanel : public FloatingTileContent,
                       public juce::Component
{
public:
    explicit AboutPagePanel (FloatingTile* parent);

    juce::Identifier getIdentifierForBaseClass() const override     { return "AboutPagePanel"; }
    void settingsLoaded (const juce::var&) override;
    void paint (juce::Graphics&) override;

    juce::String getText() const                                    { return aboutText.getText(); }

private:
    bool showsProductName = true, usesCustomImage = false, showsVersion = true, showsBuildDate = true;
    juce::String copyrightNotice, websiteUrl;
    PooledImage customImage;
    juce::AttributedString aboutText;
};

} // namespace orva
