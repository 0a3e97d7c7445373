#pragma once

#include <array>
#include <juce_graphics/juce_graphics.h>
#include "ui/tiles/ObjectWithDefaultProperties.h"

namespace orva
{

enum class PanelColourId
{
    bgColour = 0,
    textColour,
    itemColour1,
    itemColour2,
    itemColour3,
    numColours
};

/** The five colours of a panel. In JSON they are hexadecimal texts, and those that equal the panel's own are left out. */
class PanelColours : public ObjectWithDefaultProperties
{
public:
    PanelColours();

    juce::Colour get (PanelColourId id) const noexcept      { return colours[(size_t) id]; }

    /** The colour that the panel has when its layout says nothing. */
    void setDefault (PanelColourId, juce::Colour);

    juce::var toDynamicObject() const override;
    void fromDynamicObject (const juce::var&) override;
    juce::var getDefaultProperty (int index) const override;
    int getNumDefaultableProperties() const override        { return numColours; }
    juce::Identifier getDefaultablePropertyId (int index) const override;

private:
    static constexpr int numColours = (int) PanelColourId::numColours;

    std::array<juce::Colour, (size_t) numColours> colours, defaultColours;
};

} // namespace orva
