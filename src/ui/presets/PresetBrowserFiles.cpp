// The browser's changes of files, once the user has confirmed them.

#include "ui/presets/PresetBrowser.h"

#include "base/system/FileReplacement.h"
#include "core/controller/MainController.h"
#include "core/presets/PresetBrowserFileHelpers.h"
#include "core/presets/PresetFolder.h"
#include "ui/presets/PresetBrowserModalWindow.h"

namespace orva
{

using juce::Result;

Result PresetBrowser::perform (const PendingAction& action)
{
    const auto column = (Column::Index) action.columnIndex;

    switch (action.kind)
    {
        case PendingAction::Add:        return add (column, action.text);
        case PendingAction::Rename:     return rename (column, action.source, action.text);
        case PendingAction::Delete:     return remove (action);
        case PendingAction::Replace:    return replace (action);
    }

    return Result::ok();
}

void PresetBrowser::savePreset()
{
    const auto current = handler.getCurrentPresetFile();

    if (exists (current))
        modalWindow->pushAction ({ .kind = PendingAction::Replace, .target = current, .sound = handler.getWriter().keepSound(), .problem = findNewerSound (current) });
}

/** Another instance may have saved its sound there, also while the question was open. */
juce::String PresetBrowser::findNewerSound (const juce::File& preset) const
{
    if (preset != handler.getCurrentPresetFile() || ! exists (preset) || ! handler.isCurrentPresetOutdated())
        return {};

    return "\"" + preset.getFileNameWithoutExtension() + "\" has another sound by now. Replace that one?";
}

Result PresetBrowser::add (Column::Index column, const juce::String& name)
{
    const auto isPreset = column == Column::presets;
    juce::File file;

    if (const auto result = PresetFolder::findChild (getColumn (column).getRootFolder(), name, isPreset ? PresetFolder::Kind::preset : PresetFolder::Kind::folder, file);
        result.failed())
        return result;

    if (! isPreset)
    {
        if (const auto result = PresetFolder::create (file); result.failed())
            return result;

        handler.fileMoved ({}, file);
        entrySelected (column, file);
        return Result::ok();
    }

    const PendingAction saving { .kind = PendingAction::Replace, .target = file, .sound = handler.getWriter().keepSound() };

    if (! file.existsAsFile())
        return replace (saving);

    modalWindow->pushAction (saving);
    return Result::ok();
}

Result PresetBrowser::rename (Column::Index column, const juce::File& file, const juce::String& newName)
{
    const auto isPreset = column == Column::presets;
    juce::File target;

    if (const auto result = PresetFolder::findChild (file.getParentDirectory(), newName, isPreset ? PresetFolder::Kind::preset : PresetFolder::Kind::folder, target);
        result.failed())
        return result;

    if (isPreset && target.existsAsFile() && ! isSameFile (file, target))
    {
        modalWindow->pushAction ({ .kind = PendingAction::Replace, .source = file, .target = target });
        return Result::ok();
    }

    const auto result = PresetFolder::move (file, target);

    if (result.wasOk())
        fileMoved (file, target);

    return result;
}

Result PresetBrowser::remove (const PendingAction& action)
{
    const auto& file = action.source;
    const auto presets = getPresets();      // which is read anew meanwhile
    const auto result = std::make_shared<Result> (PresetFolder::throwAway (file));

    if (result->wasOk())
    {
        fileRemoved (file, *result, presets);
        return *result;
    }

    if (result->getErrorMessage() != action.problem)
        return *result;     // the user is asked whether to delete it for good

    // A folder may hold thousands of files.
    run ("Delete " + PresetBrowserFileHelpers::getDisplayName (file), [=] (const auto&) { *result = PresetFolder::remove (file); }, [=, this]
    {
        fileRemoved (file, *result, presets);

        if (result->failed())
            showProblem (result->getErrorMessage());
    });

    return Result::ok();
}

void PresetBrowser::fileRemoved (const juce::File& file, const Result& result, const std::shared_ptr<const PresetLibrary::List>& presets)
{
    if (result.wasOk())
        handler.fileMoved (file, {});
    else
        handler.sendRebuildMessage();

    if (result.wasOk() && presets != nullptr)
        for (const auto& preset : *presets)
            if (preset.file == file || preset.file.isAChildOf (file))
                database.removePreset (getKey (preset.file));

    database.save();

    leaveMissingFolders();
    const auto folder = getColumn (Column::presets).getRootFolder();
    showFolders (exists (folder) ? folder : juce::File());

    if (result.failed())
        getColumn (Column::presets).selectFile (file);
}

Result PresetBrowser::replace (const PendingAction& action)
{
    if (action.sound.preset.isValid())
    {
        if (const auto question = findNewerSound (action.target); question.isNotEmpty() && question != action.problem)
            return Result::fail (question);

        const auto result = handler.getWriter().replaceFile (action.target, action.sound, true);

        if (result.wasOk())
            revealPreset (handler.getCurrentPresetFile());

        return result;
    }

    const auto result = PresetFolder::replacePreset (action.source, action.target);

    if (result.wasOk())
        fileMoved (action.source, action.target);

    return result;
}

/** Tells all that know a file by its path: the loaded presets of all instances, the favorites, the columns. */
void PresetBrowser::fileMoved (const juce::File& from, const juce::File& to)
{
    const auto follow = [&] (const juce::File& file) { return PresetLibrary::followMove (file, from, to); };

    if (const auto presets = getPresets())
        for (const auto& preset : *presets)
            if (const auto moved = follow (preset.file); ! preset.isFolder && moved != preset.file)
                database.movePreset (getKey (preset.file), getKey (moved));

    database.save();

    revealedPreset = follow (revealedPreset);
    presetWithNotes = follow (presetWithNotes);
    currentBank = follow (currentBank);
    currentCategory = follow (currentCategory);

    const auto selected = follow (getColumn (Column::presets).getSelectedFile());
    handler.fileMoved (from, to);
    showFolders (follow (getColumn (Column::presets).getRootFolder()));
    getColumn (Column::presets).selectFile (selected);
}

} // namespace orva
