#include "base/prompts/UserPrompt.h"
#include "base/system/WebBrowser.h"
#include "core/controller/MainController.h"
#include "markdown/website/NewPageFile.h"
#include "ui/documentation/MarkdownPreview.h"
#include "ui/widgets/MenuOptions.h"

// The items for a page in the menus of the documentation

namespace orva
{

using Format = MarkdownLink::Format;
using FileKind = MarkdownLink::FileKind;

enum EditingMenuItem { editPageItem = 1000, createLinkItem, copyLinkItem, showFileItem };

void MarkdownPreview::addEditingMenuItems (juce::PopupMenu& menu) const
{
    menu.addItem (copyLinkItem, "Copy link");

    if (! editingEnabled)
        return;

    menu.addSectionHeader ("Editing Tools");
    menu.addItem (editPageItem, "Edit this page in new editor tab");
    menu.addItem (createLinkItem, "Create markdown formatted link");
    menu.addItem (showFileItem, "Show file");
}

void MarkdownPreview::showMenu (juce::PopupMenu menu, const MarkdownLink& link, std::function<void (int)> performOther)
{
    addEditingMenuItems (menu);
    menu.setLookAndFeel (controller.getGlobalLookAndFeel());

    menu.showMenuAsync (getMenuOptions (*this),
                        [self = SafePointer (this), link, performOther = std::move (performOther)] (int result)
    {
        if (self == nullptr || result == 0)
            return;

        if (result < editPageItem && performOther != nullptr)
            performOther (result);

        self->performEditingMenuItem (result, link);
    });
}

void MarkdownPreview::performEditingMenuItem (int result, const MarkdownLink& shownLink)
{
    const auto link = shownLink.withRoot (getHolder().getRootDirectory(), true);

    switch (result)
    {
        case copyLinkItem:      juce::SystemClipboard::copyTextToClipboard (link.toString (Format::Complete)); break;
        case createLinkItem:    juce::SystemClipboard::copyTextToClipboard (link.toString (Format::MarkdownLinkText)); break;
        case editPageItem:      editPage (link); break;

        case showFileItem:
            if (const auto folder = link.toFile (FileKind::Directory); folder.isDirectory())
                webBrowser::reveal (folder);
            else if (const auto page = link.toFile (FileKind::MarkdownPage); page.existsAsFile())
                webBrowser::reveal (page);

            break;

        default: break;
    }
}

/** There is no editor for pages, so the user gets the file. */
void MarkdownPreview::editPage (const MarkdownLink& link)
{
    const auto file = link.toFile (FileKind::MarkdownPage, getHolder().getRootDirectory());

    if (file.existsAsFile())
        return webBrowser::reveal (file);

    controller.getUserPrompt().askYesNo ("No file found", "Do you want to create the file " + file.getFullPathName(), [self = SafePointer (this), file, link] (bool answer)
    {
        if (self == nullptr || ! answer)
            return;

        if (const auto page = createNewPageFile (file); page.existsAsFile())
            webBrowser::reveal (page);
        else
            self->controller.getUserPrompt().showMessage ("File not found", "The file for the URL " + link.toString (Format::Complete) + " + wasn't found.",
                                                          UserPrompt::Icon::information);
    });
}

} // namespace orva
