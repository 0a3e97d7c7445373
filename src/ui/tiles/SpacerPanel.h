#pragma once

#include "ui/tiles/FloatingTile.h"

namespace orva
{

/** A plain area between other tiles. Clicks go to what lies beneath it. */
class SpacerPanel : public FloatingTileContent,
                    public juce::Component
{
public:
    explicit SpacerPanel (FloatingTile* parent) : FloatingTileContent (parent)
    {
        setDefaultPanelColour (PanelColourId::bgColour, juce::Colour());
        setInterceptsMouseClicks (false, false);
    }

    juce::Identifier getIdentifierForBaseClass() const override     { return "Spacer"; }
    bool showTitleInPresentationMode() const override               { return false; }

    void paint (juce::Graphics& g) override
    {
        const auto* tile = getParentTile();
        g.setColour (findPanelColour (PanelColourId::bgColour));
        g.fillRect (tile != nullptr ? tile->getContentBounds() : getLocalBounds());
    }
};

} // namespace orva
