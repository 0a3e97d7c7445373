#pragma once

#include "ui/presets/BrowserLabels.h"

namespace orva
{

/** The field in which presets are looked for. Each letter counts at once. */
class PresetBrowserSearchBar : public juce::Component,
                               public PresetBrowserChildComponentBase
{
public:
    explicit PresetBrowserSearchBar (PresetBrowser* browser) : PresetBrowserChildComponentBase (browser), label (browser)
    {
        addAndMakeVisible (label);
    }

    /** The bar's drawing has the ground of its text. */
    void update() override
    {
        label.update();
        label.setColour (juce::Label::backgroundColourId, juce::Colours::transparentBlack);
    }

    void paint (juce::Graphics& g) override     { getBrowserLook().drawPresetBrowserSearchBar (g, getLocalBounds()); }
    void resized() override                     { label.setBounds (getLocalBounds().withTrimmedLeft (24)); }

    BetterLabel label;
};

} // namespace orva
