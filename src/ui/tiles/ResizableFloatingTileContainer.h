#pragma once

#include "ui/tiles/FloatingTileContainer.h"

namespace orva
{

/** Places its tiles along one axis, with bars between them that users can drag. */
class ResizableFloatingTileContainer : public FloatingTileContainer,
                                       public juce::Component
{
public:
    static constexpr int resizerThickness = 4, smallestTile = 16;

    /** Vertical: from top to bottom. Starts with one empty tile. */
    ResizableFloatingTileContainer (FloatingTile* parent, bool isVertical);
    ~ResizableFloatingTileContainer() override;

    bool isVertical() const noexcept            { return vertical; }

    /** The room for its tiles and the bars between them, in pixels. */
    int getRoomForTiles() const                 { return getLength (getContainerBounds()); }

    /** Moves the tiles to their new places instead of setting them there. */
    void animateNextLayout() noexcept           { animating = true; }

    void refreshLayout() override;

    /** Doesn't show a type id: a container has a title only when its layout gives one. */
    juce::String getTitle() const override      { return getCustomTitle(); }

    void paint (juce::Graphics&) override;
    void resized() override;

protected:
    juce::Rectangle<int> getContainerBounds() const override;
    void componentAdded (FloatingTile*) override;
    void componentRemoved (FloatingTile*) override;

private:
    class InternalResizer;

    int getLength (juce::Rectangle<int> area) const noexcept    { return vertical ? area.getHeight() : area.getWidth(); }
    int getStart (juce::Rectangle<int> area) const noexcept     { return vertical ? area.getY() : area.getX(); }

    /** The room that tiles with relative sizes share. */
    struct Room
    {
        int length;
        double total;       // of their sizes
    };

    Room measureRoom() const;
    void rebuildResizers();
    void placeAddButton();
    void placeOnlyVisibleChild();
    void placeChildren();
    int placeResizer (int index, int position, bool isVisible);
    int placeTile (FloatingTile&, int position, const Room&);
    void setBoundsOfChild (juce::Component&, int offset, int length);

    const bool vertical;
    bool animating = false;
    juce::ShapeButton addButton;
    std::vector<std::unique_ptr<InternalResizer>> resizers;
};

/** Stacks its tiles as horizontal strips. */
class HorizontalTile : public ResizableFloatingTileContainer
{
public:
    explicit HorizontalTile (FloatingTile* parent) : ResizableFloatingTileContainer (parent, true) {}
    juce::Identifier getIdentifierForBaseClass() const override     { return "HorizontalTile"; }
};

/** Puts its tiles side by side as vertical strips. */
class VerticalTile : public ResizableFloatingTileContainer
{
public:
    explicit VerticalTile (FloatingTile* parent) : ResizableFloatingTileContainer (parent, false) {}
    juce::Identifier getIdentifierForBaseClass() const override     { return "VerticalTile"; }
};

} // namespace orva
