#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** The base of the framework's looks: menus, combo boxes, tooltips and property rows in dark grey. */
class PopupLookAndFeel : public juce::LookAndFeel_V3
{
public:
    PopupLookAndFeel();

    // --- Menus ---
    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    void drawPopupMenuItem (juce::Graphics&, const juce::Rectangle<int>& area, bool isSeparator, bool isActive, bool isHighlighted,
                            bool isTicked, bool hasSubMenu, const juce::String& text, const juce::String& shortcutKeyText,
                            const juce::Drawable* icon, const juce::Colour* textColour) override;
    void drawPopupMenuSectionHeader (juce::Graphics&, const juce::Rectangle<int>& area, const juce::String& sectionName) override;
    juce::Font getPopupMenuFont() override;
    void getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int standardMenuItemHeight, int& idealWidth, int& idealHeight) override;
    juce::Component* getParentComponentForMenuOptions (const juce::PopupMenu::Options&) override;

    void drawMenuBarBackground (juce::Graphics&, int width, int height, bool isMouseOverBar, juce::MenuBarComponent&) override;
    void drawMenuBarItem (juce::Graphics&, int width, int height, int itemIndex, const juce::String& itemText, bool isMouseOverItem,
                          bool isMenuOpen, bool isMouseOverBar, juce::MenuBarComponent&) override;

    // --- Combo boxes ---
    void drawComboBox (juce::Graphics&, int width, int height, bool isButtonDown, int buttonX, int buttonY, int buttonW, int buttonH, juce::ComboBox&) override;
    juce::Font getComboBoxFont (juce::ComboBox&) override    { return comboBoxFont; }
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;
    void drawComboBoxTextWhenNothingSelected (juce::Graphics&, juce::ComboBox&, juce::Label&) override;

    // --- Others ---
    void drawTooltip (juce::Graphics&, const juce::String& text, int width, int height) override;
    juce::Rectangle<int> getPropertyComponentContentPosition (juce::PropertyComponent&) override;

    /** Menus use it too; they raise the framework's own typeface to a height of 16. */
    juce::Font comboBoxFont;

private:
    void fillHighlight (juce::Graphics&, juce::Rectangle<int> area) const;
};

} // namespace orva
