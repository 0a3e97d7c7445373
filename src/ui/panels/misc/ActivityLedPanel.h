#pragma once

#include "core/pools/SharedPoolBase.h"
#include "ui/tiles/FloatingTileContent.h"

namespace orva
{

/** Lights up while MIDI reaches the instrument. */
class ActivityLedPanel : public FloatingTileContent,
                         public juce::Component,
                         private juce::Timer
{
public:
    explicit ActivityLedPanel (FloatingTile* parent);

    juce::Identifier getIdentifierForBaseClass() const override     { return "ActivityLed"; }
    void paint (juce::Graphics&) override;

private:
    void timerCallback() override;
    PooledImage loadImage (const juce::String& reference, const PooledImage& current) const;

    juce::String onName, offName;
    PooledImage onImage, offImage;
    bool showsMidiLabel = true, isActive = false;
    unsigned inputCount;
};

} // namespace orva
