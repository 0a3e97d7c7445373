#include "ui/expansions/ExpansionPopups.h"

#include "base/prompts/UserPrompt.h"
#include "base/text/EmbeddedFonts.h"
#include "core/controller/MainController.h"
#include "core/pools/FileListHelpers.h"
#include "core/pools/PoolCollection.h"
#include "core/pools/PoolDataProvider.h"
#include "ui/expansions/ExpansionPathFactory.h"
#include "ui/tiles/FloatingTile.h"
#include "ui/tiles/FloatingTilePopup.h"

namespace orva
{

static constexpr int popupPageMargin = 10;

ExpansionPopupBase::ExpansionPopupBase (MainController* mc) : ControlledObject (mc), handler (mc->getExpansionHandler())
{
    setName ("Edit expansion");
    handler.addListener (this);
}

ExpansionPopupBase::~ExpansionPopupBase()
{
    handler.removeListener (this);
}

void ExpansionPopupBase::setPage (const juce::String& markdown, int pageWidth, int newTopHeight)
{
    topHeight = newTopHeight;
    shownCurrent = handler.getCurrentExpansion();
    page.setDatabaseHolder (getController()->getProjectDocHolder());
    page.setNewText (markdown);
    page.parse();
    setSize (pageWidth + 2 * popupPageMargin, topHeight + (int) std::ceil (page.getHeightForWidth ((float) pageWidth)) + 2 * popupPageMargin);
    repaint();
}

void ExpansionPopupBase::paint (juce::Graphics& g)
{
    page.draw (g, getLocalBounds().withTrimmedTop (topHeight).reduced (popupPageMargin).toFloat());
}

void ExpansionPopupBase::expansionPackLoaded (Expansion* current)
{
    // Only the list has changed, or the page shows the new one already.
    if (current == shownCurrent)
        return;

    // The notice may come from something in the popup.
    juce::MessageManager::callAsync ([self = juce::Component::SafePointer<ExpansionPopupBase> (this)]
    {
        auto* popup = self != nullptr ? self->findParentComponentOfClass<FloatingTilePopup>() : nullptr;

        if (auto* tile = popup != nullptr ? popup->findParentComponentOfClass<FloatingTile>() : nullptr)
            tile->closePopup (*popup);
    });
}

//==============================================================================
ExpansionHandlerPopup::ExpansionHandlerPopup (MainController* mc) : ExpansionPopupBase (mc)
{
    for (auto* button : { &resetButton, &refreshButton })
    {
        button->setLookAndFeel (&buttonLook);
        addAndMakeVisible (button);
    }

    refreshButton.onClick = [this]
    {
        handler.initialiseAllExpansions();
        handler.createAvailableExpansions();
        initialise();
    };

    resetButton.onClick = [this]
    {
        handler.encryptionKey = {};
        handler.initialiseAllExpansions();
        initialise();
    };
}

ExpansionHandlerPopup::~ExpansionHandlerPopup()
{
    resetButton.setLookAndFeel (nullptr);
    refreshButton.setLookAndFeel (nullptr);
}

juce::String ExpansionHandlerPopup::createText() const
{
    const auto* current = handler.getCurrentExpansion();
    juce::String text;

    text << "### Global Expansion Properties\n"
         << "There are " << handler.getNumExpansions() << " expansions that have been initialised successfully.  \n"
         << (current != nullptr ? "The current expansion is: " + current->getName() : juce::String ("The current expansion has not been set")) << "\n"
         << "#### Allowed expansion types\n";

    for (const auto type : handler.getAllowedExpansions())
        text << "- **" << Expansion::getTypeName ((Expansion::ExpansionType) type) << "**\n";

    text << "#### Expansion list\n| Expansion | Type |\n| ==== | === |\n";

    for (const auto* expansion : handler.getListOfAvailableExpansions())
    {
        static constexpr const char* types[] { "File-Based", "Intermediate", "Encrypted" };
        const juce::String mark (expansion == current ? "**" : "");
        text << "| " << mark << expansion->getName() << mark << " | " << types[expansion->getExpansionType()] << " |\n";
    }

    text << "\n";

    if (! handler.getInitialisationErrors().isEmpty())
    {
        text << "##### Initialisation error details\n| Expansion | Error |\n| === | ======== |\n";

        for (const auto& error : handler.getInitialisationErrors())
            text << "| " << (error.expansion != nullptr ? error.expansion->getName() : juce::String()) << " | " << error.message << " |\n";
    }

    text << "##### EncryptionKey\n";

    // The key itself is nobody's business.
    if (handler.encryptionKey.isNotEmpty())
        return text << "`(set)`  \n";

    return text << "`undefined`  \n"
                << "> Use `EncryptionHandler.setEncryptionKey()` in order to set a key that will be used to encrypt the expansion.\n";
}

void ExpansionHandlerPopup::initialise()
{
    setPage (createText(), 480, 50);
}

void ExpansionHandlerPopup::resized()
{
    auto strip = getStrip();
    refreshButton.setBounds (strip.removeFromLeft (180).reduced (10));
    resetButton.setBounds (strip.removeFromRight (180).reduced (10));
}

//==============================================================================
/** A row of the table of contents: how many items of a kind there are, and how large they are. */
static juce::String describeContent (const Expansion& expansion, FileHandlerBase::SubDirectories kind, bool fromDisk)
{
    int numItems = 0;
    juce::int64 size = 0;

    if (fromDisk)
    {
        for (const auto& file : FileListHelpers::getSortedFileList (&expansion, kind, false, true))
        {
            ++numItems;
            size += file.getSize();
        }
    }
    else if (const auto* pool = expansion.getPoolCollection().getPool (kind))
    {
        const auto& data = pool->getDataProvider();
        numItems = juce::jmax (data.getListOfAllEmbeddedReferences().size(), pool->getNumLoadedFiles());
        size = data.getTotalSize();
    }

    return "| **" + FileHandlerBase::getIdentifier (kind).removeCharacters ("/") + "** | " + juce::String (numItems) + " | `"
         + juce::String ((double) size / 1048576.0, 1) + " MB` |\n";
}

ExpansionEditPopup::ExpansionEditPopup (MainController* mc) : ExpansionPopupBase (mc)
{
    unlockButton.setLookAndFeel (&buttonLook);
    unlockButton.onClick = [this] { unlock(); };
    properties.setLookAndFeel (&propertyLook);
    addChildComponent (unlockButton);
    addChildComponent (properties);
}

ExpansionEditPopup::~ExpansionEditPopup()
{
    properties.setLookAndFeel (nullptr);
    unlockButton.setLookAndFeel (nullptr);
}

void ExpansionEditPopup::initialise()
{
    expansion = handler.getCurrentExpansion();

    if (expansion == nullptr)
        return;

    setName ("Edit " + expansion->getName());
    const auto isFileBased = expansion->getExpansionType() == Expansion::FileBased;
    unlockButton.setVisible (! isFileBased);
    properties.setVisible (isFileBased);

    if (isFileBased)
    {
        auto data = expansion->getData();
        juce::Array<juce::PropertyComponent*> rows;

        for (int i = 0; i < data.getNumProperties(); ++i)
        {
            const auto name = data.getPropertyName (i);
            rows.add (new juce::TextPropertyComponent (data.getPropertyAsValue (name, &getController()->getControlUndoManager()), name.toString(), 100, false));
        }

        properties.clear();
        properties.addProperties (rows);
    }

    juce::String text ("### Expansion Content\n| Type | Items | Size |\n| ===== | == | == |\n");
    text << describeContent (*expansion, FileHandlerBase::AdditionalSourceCode, isFileBased)
         << describeContent (*expansion, FileHandlerBase::AudioFiles, isFileBased)
         << describeContent (*expansion, FileHandlerBase::SampleMaps, false)
         << describeContent (*expansion, FileHandlerBase::Images, isFileBased)
         << describeContent (*expansion, FileHandlerBase::MidiFiles, false);

    setPage (text, 330, isFileBased ? properties.getTotalContentHeight() : 80);
}

void ExpansionEditPopup::resized()
{
    properties.setBounds (getStrip());
    unlockButton.setBounds (getStrip().reduced (10).removeFromRight (80).withSizeKeepingCentre (80, 30));
}

void ExpansionEditPopup::paint (juce::Graphics& g)
{
    ExpansionPopupBase::paint (g);

    if (expansion == nullptr || properties.isVisible())
        return;

    const auto label = Expansion::getTypeName (expansion->getExpansionType());
    const auto strip = getStrip();
    auto icon = ExpansionPathFactory().createPath (label);
    const auto area = strip.withSizeKeepingCentre (30, 30).toFloat();
    icon.scaleToFit (area.getX(), area.getY(), area.getWidth(), area.getHeight(), true);

    g.setColour (juce::Colour (0xccffffff));
    g.fillPath (icon);
    g.setFont (EmbeddedFonts::getBoldFont (14.0f));
    g.drawText (label, strip, juce::Justification::centredBottom, true);
}

/** The coded description gives way to the plain one, if there is one to fall back to. It is kept under another name. */
void ExpansionEditPopup::unlock()
{
    const auto question = "Do you want to delete the intermediate / encrypted file and revert to a file-based expansion for editing?";

    getController()->getUserPrompt().askYesNo ("Unlock this expansion", question,
                                               [self = juce::Component::SafePointer (this), controller = getController(), pack = expansion] (bool isConfirmed)
    {
        if (! isConfirmed || pack == nullptr)
            return;

        auto& prompt = controller->getUserPrompt();

        const auto coded = Expansion::getInfoFile (pack->getRootFolder(), pack->getExpansionType());
        const auto plain = Expansion::getInfoFile (pack->getRootFolder(), Expansion::FileBased);

        if (! plain.existsAsFile())
            return prompt.showMessage ("Unlock this expansion", "It has no " + plain.getFileName() + " that it could be made of again.", UserPrompt::Icon::warning);

        if (coded != plain && ! coded.moveFileTo (coded.getSiblingFile (coded.getFileName() + ".locked").getNonexistentSibling()))
            return prompt.showMessage ("Unlock this expansion", "The file " + coded.getFullPathName() + " can't be renamed.", UserPrompt::Icon::error);

        controller->getExpansionHandler().initialiseAllExpansions();

        if (self != nullptr)
            self->initialise();
    });
}

} // namespace orva
