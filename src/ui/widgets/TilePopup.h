#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** A part of the tile layout that can open a tile in a popup over the interface. */
class TilePopupHost
{
public:
    virtual ~TilePopupHost() = default;

    /** True inside such a popup, where no further one opens. */
    virtual bool isInsideTilePopup() const = 0;

    /** Opens the tile that the JSON object describes; it replaces the popup that is open. The bounds hold the position
        relative to the target, and the tile's size. Returns the popup, which the layout owns. */
    virtual juce::Component* openTilePopup (const juce::var& tileData, juce::Component& target, juce::Rectangle<int> bounds) = 0;

    virtual void closeTilePopup() = 0;
};

/** The popup of a button or panel: a press opens it, the next one closes it. */
class TilePopupOpener
{
public:
    /** Finds the host among the parents of the control. Does nothing unless the data is an object. */
    void toggle (juce::Component& control);

    juce::var data;
    juce::Rectangle<int> bounds;

private:
    juce::Component::SafePointer<juce::Component> currentPopup;
};

} // namespace orva
