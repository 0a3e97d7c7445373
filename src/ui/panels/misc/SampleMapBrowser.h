#pragma once

#include "ui/tiles/FloatingTileContent.h"

namespace orva
{

/** A place for the sample maps of a sampler. It lists none so far: only its background shows, and layouts that name it stay valid. */
class SampleMapBrowser : public FloatingTileContent,
                         public juce::Component
{
public:
    explicit SampleMapBrowser (FloatingTile* parent) : FloatingTileContent (parent)
    {
        addSetting ("SamplerId", "", samplerId).isWrittenAtDefault = false;
        addSetting ("SampleList", juce::Array<juce::var>(), sampleList).isWrittenAtDefault = false;
        setDefaultPanelColour (PanelColourId::bgColour, juce::Colour (0xf890ffb1));
        setDefaultPanelColour (PanelColourId::itemColour1, juce::Colour (0xff90ffb1));
    }

    juce::Identifier getIdentifierForBaseClass() const override     { return "SampleMapBrowser"; }

    /** Layouts can't change it. */
    void fromDynamicObject (const juce::var&) override              {}

private:
    juce::String samplerId;
    juce::var sampleList { juce::Array<juce::var>() };
};

} // namespace orva
