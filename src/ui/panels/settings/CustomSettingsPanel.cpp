#include "ui/panels/settings/CustomSettingsPanel.h"
#include "core/controller/MainController.h"

namespace orva
{

CustomSettingsPanel::CustomSettingsPanel (FloatingTile* parent) : FloatingTileContent (parent), window (*getMainController())
{
    for (const auto& key : CustomSettingsWindow::getRowNames())
        addSetting (key, true, [this, key] { return window.isRowEnabled (key); }, [this, key] (const juce::var& isShown) { window.setRowEnabled (key, isShown); });

    addSetting ("ScaleFactorList", window.getScaleFactors(), [this] { return window.getScaleFactors(); }, [this] (const juce::var& v) { window.setScaleFactors (v); });

    setDefaultPanelColour (PanelColourId::bgColour, juce::Colours::black);
    setDefaultPanelColour (PanelColourId::textColour, juce::Colours::white);

    viewport.setViewedComponent (&window, false);
    viewport.setScrollBarsShown (true, false, true, false);
    viewport.getVerticalScrollBar().setLookAndFeel (getMainController()->getGlobalLookAndFeel());       // scripts may draw it
    addAndMakeVisible (viewport);
}

void CustomSettingsPanel::settingsLoaded (const juce::var&)
{
    window.setTextStyle (findPanelColour (PanelColourId::textColour), getFont());
    colourScrollBars (viewport);
    resized();
}

void CustomSettingsPanel::resized()
{
    viewport.setBounds (getLocalBounds().reduced (5));
    window.setSize (viewport.getWidth() - viewport.getScrollBarThickness(), window.getNeededHeight());
}

} // namespace orva
