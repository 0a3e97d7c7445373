#include "ui/tiles/TileLayoutEditor.h"

#include "base/prompts/UserPrompt.h"
#include "core/controller/MainController.h"
#include "ui/tiles/FloatingTabComponent.h"
#include "ui/tiles/JSONEditor.h"
#include "ui/tiles/PanelFactory.h"
#include "ui/tiles/ResizableFloatingTileContainer.h"
#include "ui/tiles/TileIcons.h"
#include "ui/widgets/MenuOptions.h"

namespace orva
{

static juce::ShapeButton makeLayoutButton (const juce::String& name)
{
    const auto white = [] (juce::uint8 alpha) { return juce::Colours::white.withAlpha (alpha); };
    return { name, white (0x66), white (0xcc), white (0xff) };
}

TileLayoutEditor::TileLayoutEditor (FloatingTile& t) : tile (t), moveButton (makeLayoutButton ("Move")), resizeButton (makeLayoutButton ("Resize"))
{
    setRepaintsOnMouseActivity (true);

    moveButton.setShape (TileIcons::createForOption (2), false, true, false);
    moveButton.onClick = [this] { showMenu(); };
    addAndMakeVisible (moveButton);

    resizeButton.onClick = [this] { toggleAbsoluteSize(); };
    addAndMakeVisible (resizeButton);
}

bool TileLayoutEditor::isContainer() const
{
    return dynamic_cast<FloatingTileContainer*> (tile.getContent()) != nullptr;
}

/** Whether the tile has a size and a place that can be changed. */
bool TileLayoutEditor::isEditable() const
{
    const auto* container = dynamic_cast<ResizableFloatingTileContainer*> (tile.getParentContainer());
    return container != nullptr && container->isDynamic() && (container->isVertical() || ! tile.getLayoutData().isFolded());
}

bool TileLayoutEditor::canBeSwapped() const
{
    const auto* source = tile.getRootFloatingTile()->getSwapSource();
    return source != nullptr && source != &tile && tile.getParentContainer() != nullptr && ! isContainer();
}

void TileLayoutEditor::refresh()
{
    constexpr int size = 14;

    // The one at the left is that of the title bar.
    moveButton.setVisible (isContainer() || isEditable() || tile.getParentContainer() == nullptr);
    moveButton.setBounds (getWidth() - 4 * size, 1, size, size);
    resizeButton.setVisible (isEditable());
    resizeButton.setBounds (getWidth() - 3 * size + 2, 1, size, size);

    const auto hasSizeInPixels = tile.getLayoutData().getCurrentSize() > 0.0;
    resizeButton.setShape (hasSizeInPixels ? TileIcons::createAddRow() : TileIcons::createResizeGrip(), false, true, false);
    resizeButton.setTooltip (hasSizeInPixels ? "The size is fixed" : "The size is a share of the room");

    setInterceptsMouseClicks (canBeSwapped(), true);
    repaint();
}

//==============================================================================
juce::PopupMenu TileLayoutEditor::createMenu()
{
    juce::PopupMenu menu;
    menu.setLookAndFeel (&menuLook);
    menu.addItem (SwapPosition, "Swap Position", true, tile.getRootFloatingTile()->getSwapSource() == &tile);
    menu.addItem (EditJson, "Edit JSON", true, false, PanelFactory::createPathDrawable (21));

    if (isContainer())
    {
        juce::PopupMenu types;
        const auto add = [&] (MenuItem item, const char* text, const char* type)
        {
            types.addItem (item, text, true, tile.getContent()->getIdentifierForBaseClass().toString() == type, PanelFactory::createPathDrawable (item));
        };

        add (MakeTabs, "Tabs", "Tabs");
        add (MakeHorizontal, "Horizontal Tile", "HorizontalTile");
        add (MakeVertical, "Vertical Tile", "VerticalTile");
        menu.addSubMenu ("Swap Container Type", types);
    }

    return menu;
}

void TileLayoutEditor::showMenu()
{
    createMenu().showMenuAsync (getMenuOptions (*this),
                                [self = juce::Component::SafePointer (this)] (int item)
    {
        if (self != nullptr)
            self->performMenuItem (item);
    });
}

void TileLayoutEditor::performMenuItem (int item)
{
    auto& root = *tile.getRootFloatingTile();

    switch (item)
    {
        case SwapPosition:      return root.setSwapSource (root.getSwapSource() == &tile ? nullptr : &tile);
        case EditJson:          tile.showComponentInRootPopup (std::make_unique<JSONEditor> (*tile.getContent()), &moveButton, moveButton.getLocalBounds().getCentre()); return;
        case MakeHorizontal:    return swapContainerType ("HorizontalTile");
        case MakeVertical:      return swapContainerType ("VerticalTile");
        case MakeTabs:          return swapContainerType ("Tabs");
        default:                return;
    }
}

void TileLayoutEditor::toggleAbsoluteSize()
{
    const auto* container = dynamic_cast<ResizableFloatingTileContainer*> (tile.getParentContainer());

    if (container == nullptr)
        return;

    const auto size = tile.getLayoutData().getCurrentSize();
    const auto length = container->isVertical() ? tile.getHeight() : tile.getWidth();

    tile.getLayoutData().setCurrentSize (size > 0.0 ? -size / juce::jmax (1, container->getRoomForTiles()) : length);
    tile.getParentContainer()->refreshLayout();
    refresh();
}

/** All children stay, and share the room. This object doesn't. */
void TileLayoutEditor::swapContainerType (const char* newType)
{
    auto description = tile.getContent()->toDynamicObject();
    description.getDynamicObject()->setProperty ("Type", newType);

    if (auto* children = description["Content"].getArray())
        for (auto& child : *children)
            if (auto* layout = child["LayoutData"].getDynamicObject())
                layout->setProperty ("Size", -0.5);

    tile.setContent (description);
}

//==============================================================================
void TileLayoutEditor::mouseDown (const juce::MouseEvent&)
{
    auto& root = *tile.getRootFloatingTile();

    if (auto* source = root.getSwapSource(); canBeSwapped())
    {
        root.setSwapSource (nullptr);

        if (source->isParentOf (&tile))
            tile.getMainController()->getUserPrompt().showMessage ("Error", "Can't swap parents with their children", UserPrompt::Icon::error);
        else
            tile.swapContentWith (*source);
    }
}

void TileLayoutEditor::paint (juce::Graphics& g)
{
    const auto fill = [&g] (juce::Colour colour, juce::uint8 alpha) { g.fillAll (colour.withAlpha (alpha)); };

    if (! isContainer())
    {
        fill (juce::Colours::black, 0x4c);

        if (getWidth() > 80 && getHeight() > 80)
        {
            auto icon = TileIcons::createForOption (2);
            g.setColour (juce::Colours::white.withAlpha ((juce::uint8) 0x19));
            g.fillPath (icon, icon.getTransformToScaleToFit (getLocalBounds().withSizeKeepingCentre (40, 40).toFloat(), true));
        }
    }

    if (tile.getRootFloatingTile()->getSwapSource() == &tile)
    {
        fill (juce::Colours::white, 0x19);
    }
    else if (canBeSwapped())
    {
        const auto colour = isMouseOver() ? juce::Colours::white : juce::Colours::green;
        fill (colour, 0x19);
        g.setColour (colour.withAlpha ((juce::uint8) (isMouseOver() ? 0x66 : 0x33)));
        g.drawRect (getLocalBounds(), 1);
    }
}

} // namespace orva
