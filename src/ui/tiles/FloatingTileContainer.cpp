#include "ui/tiles/FloatingTileContainer.h"

namespace orva
{

namespace
{
    enum ContainerProperty { dynamicKey = FloatingTileContent::numContentProperties, contentKey };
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
juce::var FloatingTileContainer::toDynamicObject() const
{
    auto object = FloatingTileContent::toDynamicObject();
    juce::Array<juce::var> children;

    for (auto& tile : components)
        children.add (tile->getContent()->toDynamicObject());

    storePropertyInObject (object, dynamicKey, dynamic, true);
    storePropertyInObject (object, contentKey, children);
    return object;
}

void FloatingTileContainer::fromDynamicObject (const juce::var& object)
{
    FloatingTileContent::fromDynamicObject (object);
    dynamic = getPropertyWithDefault (object, dynamicKey);
    removeAllTiles();

    const auto children = getPropertyWithDefault (object, contentKey);

    for (int i = 0; i < children.size(); ++i)
        addFloatingTile (std::make_unique<FloatingTile> (getMainController(), this, children[i]));
}

juce::var FloatingTileContainer::getDefaultProperty (int index) const
{
    switch (index)
    {
        case dynamicKey:    return true;
        case contentKey:    return juce::Array<juce::var>();
        default:            return FloatingTileContent::getDefaultProperty (index);
    }
}

juce::Identifier FloatingTileContainer::getDefaultablePropertyId (int index) const
{
    switch (index)
    {
        case dynamicKey:    return "Dynamic";
        case contentKey:    return "Content";
        default:            return FloatingTileContent::getDefaultablePropertyId (index);
    }
}

} // namespace orva
