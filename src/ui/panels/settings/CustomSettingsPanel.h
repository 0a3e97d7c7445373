#pragma once

#include "ui/panels/settings/CustomSettingsWindow.h"
#include "ui/tiles/FloatingTileContent.h"

namespace orva
{

/** The settings page of the player. The layout says which rows it has. */
class CustomSettingsPanel : public FloatingTileContent,
                            public juce::Component
{
public:
    explicit CustomSettingsPanel (FloatingTile* parent);

    juce::Identifier getIdentifierForBaseClass() const override     { return "CustomSettings"; }
    bool showTitleInPresentationMode() const override               { return false; }
    void settingsLoaded (const juce::var&) override;

    void paint (juce::Graphics& g) override                         { g.fillAll (findPanelColour (PanelColourId::bgColour)); }
    void resized() override;

private:
    CustomSettingsWindow window;
    juce::Viewport viewport;
};

} // namespace orva
