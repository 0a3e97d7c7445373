#pragma once

#include "ui/tiles/TilePopupLookAndFeel.h"
#include "ui/tiles/FloatingTile.h"

namespace orva
{

/** Lies over a tile while its user rearranges the layout. One button opens a menu, the other one switches between a size in pixels and
    a share of the room. After "Swap Position" the next tile that is clicked changes places with this one. */
class TileLayoutEditor : public juce::Component
{
public:
    explicit TileLayoutEditor (FloatingTile&);

    enum MenuItem
    {
        SwapPosition = 1,
        EditJson,
        MakeHorizontal = 5,
        MakeVertical,
        MakeTabs
    };

    juce::PopupMenu createMenu();
    void performMenuItem (int item);
    void toggleAbsoluteSize();

    /** Shows the buttons that make sense, and where a tile can go. */
    void refresh();

    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
    void resized() override                             { refresh(); }

private:
    bool isContainer() const;
    bool isEditable() const;
    bool canBeSwapped() const;
    void swapContainerType (const char* newType);
    void showMenu();

    FloatingTile& tile;
    TilePopupLookAndFeel menuLook;
    juce::ShapeButton moveButton, resizeButton;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (TileLayoutEditor)
};

} // namespace orva
