#include "ui/tiles/VisibilityToggleBar.h"

#include "ui/tiles/EmptyComponent.h"
#include "ui/tiles/ResizableFloatingTileContainer.h"
#include "ui/tiles/SpacerPanel.h"

namespace orva
{

namespace
{
    enum ToggleBarProperty { alignmentKey = FloatingTileContent::numContentProperties, iconIdsKey };

    constexpr int largestIcon = 40, iconDistance = 5, iconMargin = 3;
}

class VisibilityToggleBar::Icon : public juce::Component
{
public:
    explicit Icon (FloatingTile& t) : tile (&t)
    {
        button.setShape (t.getIcon(), false, true, true);
        button.onClick = [this] { toggle(); };
        addAndMakeVisible (button);
        refresh();
    }

    void resized() override     { button.setBounds (getLocalBounds().reduced (iconMargin)); }

private:
    void refresh()
    {
        const auto isOn = tile->getLayoutData().isVisible();
        const auto white = [isOn] (juce::uint8 offAlpha) { return juce::Colours::white.withAlpha (isOn ? (juce::uint8) 0xff : offAlpha); };

        button.setTooltip ((isOn ? "Hide " : "Show ") + tile->getContent()->getBestTitle());
        button.setColours (white (0x66), white (0x7f), white (0x99));
        button.repaint();
    }

    void toggle()
    {
        if (tile == nullptr)
            return;

        tile->getLayoutData().setVisible (! tile->getLayoutData().isVisible());

        if (auto* container = tile->getParentContainer())
            container->refreshLayout();

        refresh();
    }

    juce::ShapeButton button { "button", {}, {}, {} };
    const TilePointer tile;
};

//==============================================================================
VisibilityToggleBar::VisibilityToggleBar (FloatingTile* parent) : FloatingTileContent (parent)
{
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colour (0xff515151));
    refreshButtons();
}

VisibilityToggleBar::~VisibilityToggleBar() = default;

FloatingTileContainer* VisibilityToggleBar::getContainer() const
{
    const auto* tile = getParentTile();
    return tile != nullptr ? tile->getParentContainer() : nullptr;
}

void VisibilityToggleBar::siblingsChanged()
{
    if (! pendingIds.isEmpty())
    {
        if (findNamedTiles())
            pendingIds.clear();
        else
            controlledTiles.clear();
    }

    refreshButtons();
}

bool VisibilityToggleBar::findNamedTiles()
{
    const auto* container = getContainer();
    controlledTiles.clear();

    if (container == nullptr || container->getParentTile() == nullptr)
        return false;

    const auto contents = container->getParentTile()->getContentsInSubtree();

    for (const auto& id : pendingIds)
    {
        const auto found = std::find_if (contents.begin(), contents.end(),
                                         [&] (auto* content) { return content->getParentTile()->getLayoutData().getId() == id; });

        if (found == contents.end())
            return false;

        controlledTiles.push_back ((*found)->getParentTile());
    }

    return true;
}

void VisibilityToggleBar::refreshButtons()
{
    icons.clear();
    controlledTiles.erase (std::remove (controlledTiles.begin(), controlledTiles.end(), nullptr), controlledTiles.end());

    for (auto& tile : controlledTiles)
        addIcon (tile);

    if (const auto* container = getContainer(); container != nullptr && controlledTiles.empty())
        for (int i = 0; i < container->getNumComponents(); ++i)
            addIcon (container->getComponent (i));

    resized();
}

void VisibilityToggleBar::addIcon (FloatingTile* tile)
{
    if (tile == getParentTile()
         || dynamic_cast<EmptyComponent*> (tile->getContent()) != nullptr
         || dynamic_cast<SpacerPanel*> (tile->getContent()) != nullptr)
        return;

    addAndMakeVisible (*icons.emplace_back (std::make_unique<Icon> (*tile)));
}

//==============================================================================
void VisibilityToggleBar::paint (juce::Graphics& g)
{
    g.fillAll (findPanelColour (PanelColourId::bgColour));
}

void VisibilityToggleBar::resized()
{
    const auto* container = dynamic_cast<ResizableFloatingTileContainer*> (getContainer());
    const auto isColumn = container != nullptr && ! container->isVertical();
    const auto size = juce::jmin (isColumn ? getWidth() : getHeight(), largestIcon);
    const auto extent = isColumn ? getHeight() : getWidth();
    auto position = alignment == juce::Justification::centred ? (extent - size * (int) icons.size()) / 2 : 0;

    for (auto& icon : icons)
    {
        icon->setBounds (isColumn ? 0 : position, isColumn ? position : 0, size, size);
        position += size + iconDistance;
    }
}

//==============================================================================
juce::var VisibilityToggleBar::toDynamicObject() const
{
    auto object = FloatingTileContent::toDynamicObject();
    juce::Array<juce::var> ids;

    for (auto& tile : controlledTiles)
        if (tile != nullptr)
            ids.add (tile->getLayoutData().getId());

    storePropertyInObject (object, iconIdsKey, ids);
    storePropertyInObject (object, alignmentKey, alignment);
    return object;
}

void VisibilityToggleBar::fromDynamicObject (const juce::var& object)
{
    FloatingTileContent::fromDynamicObject (object);
    alignment = getPropertyWithDefault (object, alignmentKey);

    const auto ids = getPropertyWithDefault (object, iconIdsKey);

    for (int i = 0; i < ids.size(); ++i)
        pendingIds.add (ids[i].toString());
}

juce::var VisibilityToggleBar::getDefaultProperty (int index) const
{
    switch (index)
    {
        case alignmentKey:  return (int) juce::Justification::centred;
        case iconIdsKey:    return juce::Array<juce::var>();
        default:            return FloatingTileContent::getDefaultProperty (index);
    }
}

juce::Identifier VisibilityToggleBar::getDefaultablePropertyId (int index) const
{
    switch (index)
    {
        case alignmentKey:  return "Alignment";
        case iconIdsKey:    return "IconIds";
        default:            return FloatingTileContent::getDefaultablePropertyId (index);
    }
}

} // namespace orva
