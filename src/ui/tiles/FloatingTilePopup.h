#pragma once

#include "ui/tiles/FloatingTile.h"

namespace orva
{

/** The window in which the outermost tile shows a component. It points at a place of the component that opened it, follows that
    one, and closes when that is gone or hidden, such as by another page. The name of what it shows is its title. */
class FloatingTilePopup : public juce::Component,
                          public TileBackgroundOwner,
                          private juce::ComponentListener
{
public:
    enum ColourIds
    {
        fillColourId = 0,
        outlineColourId = 0x1001700
    };

    FloatingTilePopup (std::unique_ptr<juce::Component> content, juce::Component* attachedTo, juce::Point<int> positionInIt);
    ~FloatingTilePopup() override;

    /** Places it within the tile that shows it, or closes it when the component it points at is gone. That deletes it. */
    void updatePosition();

    void paint (juce::Graphics&) override;
    void resized() override;

    /** Escape closes it, unless what it shows needs the key. */
    bool keyPressed (const juce::KeyPress&) override;

private:
    class PlaceWatcher;

    bool hasTitle() const;
    void adoptContentSize();
    void close();
    juce::Path createOutline() const;

    void componentMovedOrResized (juce::Component&, bool wasMoved, bool wasResized) override;

    const std::unique_ptr<juce::Component> content;
    juce::WeakReference<juce::Component> attachedComponent;
    std::unique_ptr<PlaceWatcher> placeWatcher;
    const juce::Point<int> position;
    juce::ImageButton closeButton { "Close" };
    bool arrowAtBottom = false;
    int arrowX = -1;        ///< of its tip; below 1 there is none

    JUCE_DECLARE_NON_COPYABLE (FloatingTilePopup)
};

} // namespace orva
