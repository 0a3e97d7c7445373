#include "studio/graph/SoulComponent.h"

#include "base/text/EmbeddedFonts.h"

namespace scriptnode::core
{

SoulComponent::SoulComponent (orva::PooledUIUpdater& updater, const SoulPatch& p) : SimpleTimer (&updater), patch (p)
{
    setSize (200, 30);
}

void SoulComponent::timerCallback()
{
    if (const auto state = patch.getState(); std::exchange (shownState, state) != state)
        repaint();
}

void SoulComponent::paint (juce::Graphics& g)
{
    const std::array colours { juce::Colours::white, juce::Colours::orange, juce::Colours::yellow, juce::Colours::green, juce::Colours::red };

    g.fillAll (colours[static_cast<size_t> (patch.getState())].withSaturation (0.2f).withBrightness (0.4f));
    g.setColour (juce::Colours::white);
    g.setFont (orva::EmbeddedFonts::getBoldFont (14.0f));
    g.drawText (patch.getPatchName(), getLocalBounds(), juce::Justification::centred);
}

} // namespace scriptnode::core
