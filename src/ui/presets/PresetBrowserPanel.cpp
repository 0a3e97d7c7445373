#include "ui/presets/PresetBrowserPanel.h"

#include "core/controller/MainController.h"
#include "ui/lookandfeel/AlertWindowLookAndFeel.h"
#include "ui/tiles/FloatingTilePopup.h"

namespace orva
{

PresetBrowserPanel::PresetBrowserPanel (FloatingTile* parent) : FloatingTileContent (parent), browser (getMainController())
{
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colour (0xf8000000));
    setDefaultPanelColour (PanelColourId::textColour, juce::Colours::white);
    setDefaultPanelColour (PanelColourId::itemColour1, juce::Colour (0xff90ffb1));

    const auto third = 1.0 / 3.0;
    const juce::Array<juce::var> thirds { third, third, third };
    options.columnWidthRatios = thirds;

    addSetting ("ShowFolderButton", true, options.showFolderButton);
    addSetting ("ShowSaveButton", true, options.showSaveButtons);
    addSetting ("ShowNotes", true, options.showNotesLabel);
    addSetting ("ShowEditButtons", true, options.showEditButtons);
    addSetting ("ShowFavoriteIcon", true, options.showFavoriteIcons);
    addSetting ("ShowExpansionsAsColumn", false, options.showExpansions);
    addSetting ("NumColumns", 3, options.numColumns);
    addSetting ("ColumnWidthRatio", thirds, [this] { return juce::var (options.columnWidthRatios); }, [this] (const juce::var& ratios)
    {
        if (const auto* values = ratios.getArray())
            options.columnWidthRatios = *values;
    });

    if (getMainController()->getCurrentScriptLookAndFeel() != nullptr)
    {
        scriptedLook = createAlertWindowLookAndFeel (*getMainController());
        browser.setLookAndFeel (scriptedLook.get());
    }

    addAndMakeVisible (browser);
}

PresetBrowserPanel::~PresetBrowserPanel()
{
    browser.setLookAndFeel (nullptr);
}

void PresetBrowserPanel::settingsLoaded (const juce::var&)
{
    options.backgroundColour = findPanelColour (PanelColourId::bgColour);
    options.highlightColour = findPanelColour (PanelColourId::itemColour1);
    options.textColour = findPanelColour (PanelColourId::textColour);
    options.font = getFont();
    browser.setOptions (options);
}

/** In a popup, the user may type at once. In a layout that is always there, the keys may be meant for the host. */
void PresetBrowserPanel::parentHierarchyChanged()
{
    if (! isShowing() || findParentComponentOfClass<FloatingTilePopup>() == nullptr)
        return;

    // The popup hides once more before it fades in.
    juce::MessageManager::callAsync ([self = juce::Component::SafePointer<PresetBrowserPanel> (this)]
    {
        if (self != nullptr)
            self->browser.startSearch();
    });
}

void PresetBrowserPanel::resized()
{
    browser.setBounds (getLocalBounds());
}

} // namespace orva
