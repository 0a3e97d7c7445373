#pragma once

#include "ui/tiles/FloatingTileContent.h"

namespace orva
{

/** The content of an empty tile: a faint tint. */
class EmptyComponent : public FloatingTileContent,
                       public juce::Component,
                       public juce::SettableTooltipClient
{
public:
    explicit EmptyComponent (FloatingTile* parent)
        : FloatingTileContent (parent),
          tint (juce::Colour ((juce::uint32) juce::Random::getSystemRandom().nextInt()).withAlpha ((juce::uint8) 0x19))
    {
        setDefaultPanelColour (PanelColourId::bgColour, juce::Colour());
        setTooltip ("Right click to create a Panel");
        setInterceptsMouseClicks (false, true);
    }

    juce::Identifier getIdentifierForBaseClass() const override     { return "Empty"; }
    void paint (juce::Graphics& g) override                         { g.fillAll (tint); }

private:
    const juce::Colour tint;
};

} // namespace orva
