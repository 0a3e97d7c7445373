#pragma once

#include "ui/lookandfeel/PopupLookAndFeel.h"
#include "ui/tiles/FloatingTileContainer.h"

namespace orva
{

/** Shows its tiles one at a time, as pages with tabs. */
class FloatingTabComponent : public FloatingTileContainer,
                             public juce::TabbedComponent
{
public:
    explicit FloatingTabComponent (FloatingTile* parent);
    ~FloatingTabComponent() override;

    juce::Identifier getIdentifierForBaseClass() const override     { return "Tabs"; }
    juce::String getTitle() const override                          { return {}; }
    void refreshLayout() override;

    enum MenuItem
    {
        RenameTab = 1,
        ExportTab,
        ReplaceTab
    };

    void performMenuItem (int item, int tabIndex);
    void popupMenuClickOnTab (int tabIndex, const juce::String& tabName) override;

    /** Also those of all pages: the buttons for back and forward turn them. */
    void mouseDown (const juce::MouseEvent&) override;

    void paint (juce::Graphics&) override;
    void resized() override;

protected:
    juce::Rectangle<int> getContainerBounds() const override;
    void componentAdded (FloatingTile*) override;
    void componentRemoved (FloatingTile*) override;

private:
    struct TabLook : public juce::LookAndFeel_V3
    {
        int getTabButtonBestWidth (juce::TabBarButton&, int tabDepth) override;
        juce::Rectangle<int> getTabButtonExtraComponentBounds (const juce::TabBarButton&, juce::Rectangle<int>& textArea, juce::Component&) override;
        void drawTabButton (juce::TabBarButton&, juce::Graphics&, bool isMouseOver, bool isMouseDown) override;
        void drawTabAreaBehindFrontButton (juce::TabbedButtonBar&, juce::Graphics&, int width, int height) override;
    };

    void updateTabs();
    void updateCloseButton (int tabIndex);
    void askToClose (FloatingTile&);
    juce::String getTabTitle (int tabIndex) const;

    TabLook tabLook;
    PopupLookAndFeel menuLook;
    juce::ShapeButton addButton;
};

} // namespace orva
