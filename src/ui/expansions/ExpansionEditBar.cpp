#include "ui/expansions/ExpansionEditBar.h"

#include "base/prompts/UserPrompt.h"
#include "core/controller/MainController.h"
#include "ui/expansions/ExpansionPopups.h"
#include "ui/lookandfeel/WidgetColourIds.h"
#include "ui/tiles/FloatingTile.h"

namespace orva
{

static constexpr auto noExpansion = "No expansion";
static constexpr int noExpansionId = 4096;

ExpansionEditBar::ExpansionEditBar (FloatingTile* parent) : FloatingTileContent (parent), handler (getMainController()->getExpansionHandler())
{
    newButton.setTooltip ("Create a new expansion pack folder");
    editButton.setTooltip ("Edit the current expansion");
    rebuildButton.setTooltip ("Refresh the expansion pack data");
    encodeButton.setTooltip ("Encode this expansion pack");

    newButton.onClick = [this] { createExpansion(); };
    editButton.onClick = [this] { showPopup (editButton, std::make_unique<ExpansionEditPopup> (getMainController())); };
    rebuildButton.onClick = [this] { showPopup (rebuildButton, std::make_unique<ExpansionHandlerPopup> (getMainController())); };
    encodeButton.onClick = [this] { showMessage ("Encode this expansion pack", "Expansion packs can't be encoded yet. To pass one on, copy its folder."); };

    selector.setLookAndFeel (getMainController()->getGlobalLookAndFeel());
    WidgetColourIds::setDefaults (selector);
    selector.setTextWhenNothingSelected ("Select Expansion");
    selector.setTextWhenNoChoicesAvailable ("No Expansions available");
    selector.onChange = [this] { handler.setCurrentExpansion (selector.getSelectedId() == noExpansionId ? juce::String() : selector.getText()); };

    for (auto* child : std::initializer_list<juce::Component*> { &newButton, &editButton, &rebuildButton, &encodeButton, &selector })
        addAndMakeVisible (child);

    refreshExpansionList();
    handler.addListener (this);
}

ExpansionEditBar::~ExpansionEditBar()
{
    handler.removeListener (this);
    selector.setLookAndFeel (nullptr);
}

void ExpansionEditBar::refreshExpansionList()
{
    selector.clear (juce::dontSendNotification);
    selector.addItem (noExpansion, noExpansionId);
    int id = 0;

    for (const auto* expansion : handler.getListOfAvailableExpansions())
        if (++id; expansion->getName().isNotEmpty())
            selector.addItem (expansion->getName(), id);

    if (const auto* current = handler.getCurrentExpansion())
        selector.setText (current->getName(), juce::dontSendNotification);
}

void ExpansionEditBar::expansionPackLoaded (Expansion* expansion)
{
    selector.setText (expansion != nullptr ? expansion->getName() : juce::String (noExpansion), juce::dontSendNotification);
}

void ExpansionEditBar::showMessage (const juce::String& title, const juce::String& text)
{
    getMainController()->getUserPrompt().showMessage (title, text, UserPrompt::Icon::information);
}

void ExpansionEditBar::createExpansion()
{
    if (! handler.canCreateExpansions())
        return showMessage ("Create new Expansion", "This instrument has no kind of expansion pack.");

    getMainController()->getUserPrompt().askFile ({ UserPrompt::FileQuestion::Purpose::folder, "Create new Expansion", handler.getExpansionFolder(), {} },
                                                  [self = juce::Component::SafePointer<ExpansionEditBar> (this)] (const juce::File& folder)
    {
        if (self == nullptr || folder == juce::File())
            return;

        const auto result = self->handler.createNewExpansion (folder);
        self->refreshExpansionList();

        if (result.failed())
            self->showMessage ("Create new Expansion", result.getErrorMessage());
    });
}

void ExpansionEditBar::showPopup (juce::Button& button, std::unique_ptr<ExpansionPopupBase> popup)
{
    popup->initialise();
    getParentTile()->showComponentInRootPopup (std::move (popup), this, button.getBounds().getCentre().translated (0, 20));
}

void ExpansionEditBar::resized()
{
    const auto height = juce::jmin (getHeight(), getFixedHeight());
    auto area = getLocalBounds().withSizeKeepingCentre (getWidth(), height).reduced (3);
    newButton.setBounds (area.removeFromLeft (height));
    area.removeFromLeft (15);
    encodeButton.setBounds (area.removeFromRight (height));
    editButton.setBounds (area.removeFromRight (height));
    rebuildButton.setBounds (area.removeFromRight (height));
    area.removeFromRight (15);
    selector.setBounds (area.expanded (1));
}

} // namespace orva
