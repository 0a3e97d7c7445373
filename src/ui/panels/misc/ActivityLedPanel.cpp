#include "ui/panels/misc/ActivityLedPanel.h"

#include "core/controller/BlockRenderer.h"
#include "core/controller/MainController.h"
#include "core/pools/PoolCollection.h"

namespace orva
{

ActivityLedPanel::ActivityLedPanel (FloatingTile* parent) : FloatingTileContent (parent)
{
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colours::black);
    const auto getText = [] (const juce::String& text) { return [&text] { return juce::var (text); }; };

    addSetting ("OnImage", "", getText (onName), [this] (const juce::var& name) { onImage = loadImage (onName = name.toString(), onImage); });
    addSetting ("OffImage", "", getText (offName), [this] (const juce::var& name) { offImage = loadImage (offName = name.toString(), offImage); });
    addSetting ("ShowMidiLabel", true, showsMidiLabel);

    inputCount = getMainController()->getBlockRenderer().getIncomingEvents().getCount();
    setOpaque (true);
    startTimer (100);
}

/** An empty name keeps the image that is there. */
PooledImage ActivityLedPanel::loadImage (const juce::String& reference, const PooledImage& current) const
{
    return reference.isNotEmpty() ? PoolHelpers::loadImageFromReference (*getMainController(), reference) : current;
}

void ActivityLedPanel::timerCallback()
{
    const auto newCount = getMainController()->getBlockRenderer().getIncomingEvents().getCount();
    const auto hasInput = std::exchange (inputCount, newCount) != newCount;

    if (std::exchange (isActive, hasInput) != hasInput)
        repaint();
}

void ActivityLedPanel::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colours::black);
    g.setColour (juce::Colours::white);
    g.setFont (getFont());

    if (showsMidiLabel)
        g.drawText ("MIDI", 0, 0, 100, getHeight(), juce::Justification::centredLeft, false);

    if (const auto* image = (isActive ? onImage : offImage).getData())
        g.drawImageWithin (*image, showsMidiLabel ? 38 : 2, 2, 24, getHeight(), juce::RectanglePlacement::centred);
}

} // namespace orva
