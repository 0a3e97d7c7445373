#include "ui/tiles/FloatingTileContainer.h"

namespace orva
{

FloatingTileContainer::FloatingTileContainer (FloatingTile* parentTile) : FloatingTileContent (parentTile)
{
    addSetting ("Dynamic", true, dynamic).isWrittenAtDefault = false;
    addSetting ("Content", juce::Array<juce::var>(), [this] { return describeTiles(); }, [this] (const juce::var& tiles) { createTiles (tiles); });
}

FloatingTile* FloatingTileContainer::getComponent (int index) const
{
    return juce::isPositiveAndBelow (index, getNumComponents()) ? components[(size_t) index].get() : nullptr;
}

void FloatingTileContainer::addFloatingTile (std::unique_ptr<FloatingTile> newTile)
{
    auto& tile = *components.emplace_back (std::move (newTile));
    componentAdded (&tile);
    tile.refreshRootLayout();
}

void FloatingTileContainer::addEmptyTile()
{
    addFloatingTile (std::make_unique<FloatingTile> (getMainController(), this));
}

void FloatingTileContainer::removeFloatingTile (FloatingTile* tile)
{
    const auto place = std::find_if (components.begin(), components.end(), [tile] (auto& entry) { return entry.get() == tile; });

    if (place == components.end())
        return;

    const auto removed = std::move (*place);
    components.erase (place);
    componentRemoved (tile);
    tile->refreshRootLayout();
}

void FloatingTileContainer::removeAllTiles()
{
    while (! components.empty())
        removeFloatingTile (components.back().get());
}

void FloatingTileContainer::refreshLayout()
{
    for (auto& tile : components)
        if (auto* container = dynamic_cast<FloatingTileContainer*> (tile->getContent()))
            container->refreshLayout();
}

void FloatingTileContainer::childWasChanged()
{
    tellChildren();
    refreshLayout();
}

void FloatingTileContainer::tellChildren()
{
    for (auto& tile : components)
        tile->getContent()->siblingsChanged();
}

//==============================================================================
juce::var FloatingTileContainer::describeTiles() const
{
    juce::Array<juce::var> descriptions;

    for (auto& tile : components)
        descriptions.add (tile->getContent()->toDynamicObject());

    return descriptions;
}

void FloatingTileContainer::createTiles (const juce::var& descriptions)
{
    removeAllTiles();

    for (int i = 0; i < descriptions.size(); ++i)
        addFloatingTile (std::make_unique<FloatingTile> (getMainController(), this, descriptions[i]));
}

} // namespace orva
