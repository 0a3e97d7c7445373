#include "ui/tiles/VisibilityToggleBar.h"

#include "ui/tiles/EmptyComponent.h"
#include "ui/tiles/ResizableFloatingTileContainer.h"
#include "ui/tiles/SpacerPanel.h"

namespace orva
{

namespace
{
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
    addSetting ("Alignment", alignment, alignment);
    addSetting ("IconIds", juce::Array<juce::var>(), [this] { return getControlledIds(); }, [this] (const juce::var& ids)
    {
        pendingIds.clear();
        controlledTiles.clear();

        for (int i = 0; i < ids.size(); ++i)
            pendingIds.add (ids[i].toString());
    });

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

juce::var VisibilityToggleBar::getControlledIds() const
{
    juce::Array<juce::var> ids;

    for (auto& tile : controlledTiles)
        if (tile != nullptr)
            ids.add (tile->getLayoutData().getId());

    return ids;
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

} // namespace orva
