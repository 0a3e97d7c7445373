#pragma once

#include "ui/tiles/FloatingTile.h"

namespace orva
{

/** A panel that holds further tiles. */
class FloatingTileContainer : public FloatingTileContent
{
public:
    explicit FloatingTileContainer (FloatingTile* parent);

    /** Whether its user may add and remove tiles. */
    bool isDynamic() const noexcept             { return dynamic; }

    int getNumComponents() const noexcept       { return (int) components.size(); }

    /** Null outside the list. */
    FloatingTile* getComponent (int index) const;

    /** Appends it. */
    void addFloatingTile (std::unique_ptr<FloatingTile>);
    void addEmptyTile();

    /** Deletes it; one that isn't a child is ignored. */
    void removeFloatingTile (FloatingTile*);
    void removeAllTiles();

    /** A tile holds another panel, or has another place in the layout. */
    void childWasChanged();

    /** Lays out this container and all those below it. */
    virtual void refreshLayout();

    bool showTitleInPresentationMode() const override           { return false; }

protected:
    /** Where children are placed. */
    virtual juce::Rectangle<int> getContainerBounds() const = 0;

    virtual void componentAdded (FloatingTile*) = 0;

    /** Called between the tile's removal from the list and its deletion. */
    virtual void componentRemoved (FloatingTile*) = 0;

    void tellChildren();

    /** For destructors: tells nobody. */
    void deleteAllTiles()                       { components.clear(); }

private:
    juce::var describeTiles() const;
    void createTiles (const juce::var& descriptions);

    bool dynamic = true;
    std::vector<std::unique_ptr<FloatingTile>> components;
};

} // namespace orva
