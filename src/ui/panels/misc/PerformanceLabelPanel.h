#pragma once

#include "ui/tiles/FloatingTileContent.h"

namespace orva
{

/** Says how busy the instrument is: "CPU: 12%, RAM: 350.0MB , Voices: 5". */
class PerformanceLabelPanel : public FloatingTileContent,
                              public juce::Component,
                              private juce::Timer
{
public:
    explicit PerformanceLabelPanel (FloatingTile* parent);

    juce::Identifier getIdentifierForBaseClass() const override     { return "PerformanceLabel"; }
    bool showTitleInPresentationMode() const override               { return false; }
    void settingsLoaded (const juce::var&) override;

    void paint (juce::Graphics& g) override                         { g.fillAll (findPanelColour (PanelColourId::bgColour)); }
    void resized() override                                         { label.setBounds (getLocalBounds()); }

private:
    void timerCallback() override;

    juce::Label label;
};

} // namespace orva
