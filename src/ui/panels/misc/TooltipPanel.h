#pragma once

#include "ui/panels/misc/TooltipBar.h"
#include "ui/tiles/FloatingTileContent.h"

namespace orva
{

/** A tooltip bar in the colours and the font of the layout. */
class TooltipPanel : public FloatingTileContent,
                     public juce::Component
{
public:
    explicit TooltipPanel (FloatingTile* parent) : FloatingTileContent (parent)
    {
        setDefaultPanelColour (PanelColourId::bgColour, bar.findColour (TooltipBar::backgroundColourId));
        setDefaultPanelColour (PanelColourId::textColour, bar.findColour (TooltipBar::textColourId));
        setDefaultPanelColour (PanelColourId::itemColour1, bar.findColour (TooltipBar::iconColourId));
        addAndMakeVisible (bar);
    }

    juce::Identifier getIdentifierForBaseClass() const override     { return "TooltipPanel"; }
    bool showTitleInPresentationMode() const override               { return false; }
    int getFixedHeight() const override                             { return 30; }

    void settingsLoaded (const juce::var&) override
    {
        bar.setColour (TooltipBar::backgroundColourId, findPanelColour (PanelColourId::bgColour));
        bar.setColour (TooltipBar::textColourId, findPanelColour (PanelColourId::textColour));
        bar.setColour (TooltipBar::iconColourId, findPanelColour (PanelColourId::itemColour1));
        bar.setFont (getFont());
    }

    void resized() override     { bar.setBounds (getLocalBounds()); }

private:
    TooltipBar bar;
};

} // namespace orva
