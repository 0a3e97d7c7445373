// The menu "More": whole collections of presets go out and come in.

#include "ui/presets/PresetBrowser.h"
#include "base/checked/CheckedInput.h"

#include "base/prompts/UserPrompt.h"
#include "base/system/WebBrowser.h"
#include "core/controller/MainController.h"
#include "core/presets/PresetBrowserFileHelpers.h"
#include "core/presets/PresetCollection.h"

namespace orva
{

using Icon = UserPrompt::Icon;

void PresetBrowser::showMenu()
{
    const auto what = currentCategory.isDirectory() ? "presets in " + PresetBrowserFileHelpers::getDisplayName (currentCategory) : juce::String ("all presets");

    juce::PopupMenu menu;
    menu.setLookAndFeel (getController()->getGlobalLookAndFeel());

    const juce::Component::SafePointer<PresetBrowser> self (this);
    const auto add = [&] (const juce::String& text, auto&& action)
    {
        menu.addItem (text, [self, action]
        {
            if (self != nullptr)
                action (*self);
        });
    };

    add ("Show Preset Folder", [] (PresetBrowser& b) { webBrowser::reveal (b.rootFolder); });
    menu.addSeparator();
    add ("Import " + what + " from Clipboard", [] (PresetBrowser& b) { b.importFromClipboard(); });
    add ("Export " + what + " to Clipboard", [] (PresetBrowser& b) { b.exportPresets (true); });
    menu.addSeparator();
    add ("Import " + what + " from Collection", [] (PresetBrowser& b) { b.importFromArchive(); });
    add ("Export " + what + " as Collection", [] (PresetBrowser& b) { b.exportPresets (false); });

    menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (manageButton).withMinimumWidth (340));
}

//==============================================================================
static void saveArchive (UserPrompt& prompt, const juce::ValueTree& collection, const juce::File& file)
{
    if (PresetCollection::writeArchive (collection, file))
        prompt.showMessage ("Success", juce::String (collection.getNumChildren()) + " presets were compressed and stored to " + file.getFullPathName(), Icon::information);
    else
        prompt.showMessage ("Error", "The file " + file.getFullPathName() + " can't be written.", Icon::error);
}

void PresetBrowser::exportPresets (bool toClipboard)
{
    auto& prompt = getController()->getUserPrompt();
    const auto isCategory = currentCategory.isDirectory();
    const auto folder = isCategory ? currentCategory : rootFolder;
    const auto question = isCategory ? "Export all presets from the Category " + folder.getRelativePathFrom (rootFolder) + "?" : juce::String ("Export All Presets?");

    prompt.askYesNo ("Export Presets", question, [&prompt, toClipboard, folder, root = rootFolder] (bool isConfirmed)
    {
        if (! isConfirmed)
            return;

        juce::File unreadable;
        const auto collection = PresetCollection::build (root, folder, unreadable);

        if (! collection.isValid())
            return prompt.showMessage ("Error", "The preset " + unreadable.getFullPathName() + " could not be found", Icon::information);

        if (toClipboard)
        {
            juce::SystemClipboard::copyTextToClipboard (PresetCollection::toText (collection));
            return prompt.showMessage ("Success", juce::String (collection.getNumChildren()) + " presets were compressed and stored to the clipboard", Icon::information);
        }

        prompt.askFile ({ UserPrompt::FileQuestion::Purpose::save, "Select Preset Archive Destination", {}, "*.opa" }, [&prompt, collection] (const juce::File& chosen)
        {
            if (chosen == juce::File())
                return;

            const auto file = chosen.withFileExtension (".opa");

            if (file == chosen || ! file.exists())
                return saveArchive (prompt, collection, file);

            // The user was only asked about the other name.
            prompt.askYesNo ("Export Presets", "Replace the file " + file.getFileName() + "?", [&prompt, collection, file] (bool mayReplace)
            {
                if (mayReplace)
                    saveArchive (prompt, collection, file);
            });
        });
    });
}

//==============================================================================
void PresetBrowser::importFromClipboard()
{
    auto& prompt = getController()->getUserPrompt();
    const auto text = checked::readClipboard();

    if (! PresetCollection::isCollectionText (text))
        return prompt.showMessage ("No preset data found in clipboard", "Make sure you've copied everything including the [START_PRESETS] and [END_PRESETS] tags", Icon::error);

    const auto collection = PresetCollection::fromText (text);

    if (! collection.isValid())
        return prompt.showMessage ("Preset Data is corrupt", "The preset data can't be parsed from the clipboard data. Aborting...", Icon::error);

    importPresets (collection);
}

void PresetBrowser::importFromArchive()
{
    const juce::Component::SafePointer<PresetBrowser> self (this);

    getController()->getUserPrompt().askFile ({ UserPrompt::FileQuestion::Purpose::open, "Select Preset Collection to load", {}, "*.opa" }, [self] (const juce::File& file)
    {
        if (self == nullptr || file == juce::File())
            return;

        if (const auto collection = PresetCollection::readArchive (file); collection.isValid())
            self->importPresets (collection);
        else
            self->showProblem (file.getFileName() + " is no preset collection, or it is damaged.");
    });
}

static juce::String describe (const PresetCollection::ImportResult& result)
{
    auto text = juce::String (result.numImported) + " presets were imported from the collection";

    if (result.numKept > 0)
        text << "\n" << result.numKept << " presets were not updated.";

    if (result.numFailed > 0)
        text << "\n" << result.numFailed << " presets can't be written here.";

    return text;
}

void PresetBrowser::importPresets (const juce::ValueTree& collection)
{
    auto& prompt = getController()->getUserPrompt();
    const juce::Component::SafePointer<PresetBrowser> self (this);
    const auto category = currentCategory.isDirectory() ? currentCategory : juce::File();
    const auto question = category != juce::File() ? "Import all presets from the collection into " + category.getRelativePathFrom (rootFolder) + "?"
                                                   : juce::String ("Import All Presets from the collection?");

    prompt.askYesNo ("Import Presets", question, [=, &prompt, root = rootFolder] (bool isConfirmed)
    {
        if (! isConfirmed)
            return;

        prompt.askYesNo ("Replace existing presets", "Do you want to replace existing presets? Press Cancel to keep the old ones.", [=, &prompt] (bool replaceExisting)
        {
            const auto result = PresetCollection::importPresets (collection, root, category, replaceExisting);
            prompt.showMessage (result.numFailed == 0 ? "Success" : "Import Presets", describe (result), result.numFailed == 0 ? Icon::information : Icon::warning);

            if (self != nullptr)
                self->handler.sendRebuildMessage();
        });
    });
}

} // namespace orva
