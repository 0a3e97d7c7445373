#include "scripting/api/FileSystem.h"
#include "base/prompts/UserPrompt.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/pools/ExpansionHandler.h"
#include "core/pools/FrontendHandler.h"
#include "core/threads/LockFreeDispatcher.h"
#include "scripting/objects/ScriptFile.h"
#include "scripting/processors/JavascriptProcessor.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"
#include "scripting/processors/WeakCallbackHolder.h"

namespace orva::ScriptingApi
{

using ScriptingObjects::ScriptFile;

FileSystem::FileSystem (ProcessorWithScriptingContent* p) : ScriptingObject (p, p->asProcessor()), ApiClass (9)
{
    addConstant ("Samples", Samples);
    addConstant ("Expansions", Expansions);
    addConstant ("AudioFiles", AudioFiles);
    addConstant ("UserPresets", UserPresets);
    addConstant ("AppData", AppData);
    addConstant ("UserHome", UserHome);
    addConstant ("Documents", Documents);
    addConstant ("Desktop", Desktop);
    addConstant ("Downloads", Downloads);

    addFunction ("getFolder", api<&FileSystem::getFolder>);
    addFunction ("findFiles", api<&FileSystem::findFiles>);
    addFunction ("browse", api<&FileSystem::browse>, Runs::offAudioThread);
}

static juce::File createWhenMissing (const juce::File& folder)
{
    folder.createDirectory();
    return folder;
}

juce::File FileSystem::findFolder (MainController& controller, int folder)
{
    const auto userFolder = [] (juce::File::SpecialLocationType type) { return juce::File::getSpecialLocation (type); };

    switch (folder)
    {
        case AudioFiles:    return FrontendHandler::getAdditionalAudioFilesDirectory();
        case Expansions:    return controller.getExpansionHandler().getExpansionFolder();
        case UserPresets:   return createWhenMissing (FrontendHandler::getUserPresetDirectory());
        case AppData:       return FrontendHandler::getAppDataDirectory();
        case UserHome:      return userFolder (juce::File::userHomeDirectory);
        case Documents:     return userFolder (juce::File::userDocumentsDirectory);
        case Desktop:       return userFolder (juce::File::userDesktopDirectory);
        case Downloads:     return userFolder (juce::File::userHomeDirectory).getChildFile ("Downloads");
        case Samples:       break;
        default:            return {};
    }

    if (const auto* expansion = controller.getExpansionHandler().getCurrentExpansion())
        return expansion->getSubDirectory (FileHandlerBase::Samples);

    return controller.getSampleManager().getFileHandler().getSubDirectory (FileHandlerBase::Samples);
}

void FileSystem::createFolderOf (MainController& controller, const juce::File& file)
{
    const auto missing = file.getParentDirectory();

    for (int kind = AudioFiles; kind <= Downloads && ! missing.isDirectory(); ++kind)
        if (const auto folder = findFolder (controller, kind); folder.isDirectory() && missing.isAChildOf (folder))
            missing.createDirectory();
}

juce::var FileSystem::createFileObject (const juce::File& file) const
{
    return new ScriptFile (getScriptProcessor(), file);
}

juce::var FileSystem::getFolder (int folder) const
{
    const auto found = findFolder (*getScriptProcessor()->getController(), folder);

    if (! juce::isPositiveAndNotGreaterThan (folder, Downloads))
        reportObjectError ([=] { return "There is no folder " + juce::String (folder) + ": they are constants, such as FileSystem.Samples"; });

    return found.isDirectory() ? createFileObject (found) : juce::var();
}

juce::var FileSystem::findFiles (const juce::var& folder, const juce::String& wildcard, bool recursive) const
{
    juce::Array<juce::var> files;
    const auto* start = ScriptingObjects::getFileObject (folder);

    if (start == nullptr || ! start->isDirectory())
    {
        reportObjectError ([&] { return "There is no folder " + (start != nullptr ? start->file.getFullPathName() : folder.toString()); });
        return files;
    }

    const auto* script = getScriptProcessor()->asJavascriptProcessor();
    const auto* engine = script != nullptr ? script->getScriptEngine() : nullptr;

    for (auto& entry : juce::RangedDirectoryIterator (start->file, recursive, wildcard, juce::File::findFilesAndDirectories, juce::File::FollowSymlinks::noCycles))
    {
        // A whole disk takes minutes, and the instance may be closed meanwhile.
        if (engine != nullptr && engine->isStopping())
            break;

        files.add (createFileObject (entry.getFile()));
    }

    return files;
}

/** Who types "My song" into a dialog that shows "*.json" wouldn't find it there again. */
static juce::File addMissingExtension (const juce::File& file, const juce::String& patterns)
{
    const auto extension = patterns.fromFirstOccurrenceOf ("*", false, false).upToFirstOccurrenceOf (";", false, false).trim();
    const auto named = file.getSiblingFile (file.getFileName() + extension);

    return extension.startsWithChar ('.') && ! extension.containsAnyOf ("*?,") && ! named.exists()
        && ! juce::WildcardFileFilter (patterns, {}, {}).isFileSuitable (file) ? named : file;
}

void FileSystem::browse (const juce::var& start, bool forSaving, const juce::String& wildcard, const juce::var& callback) const
{
    auto* owner = getScriptProcessor();
    UserPrompt::FileQuestion question;
    question.purpose = forSaving ? UserPrompt::FileQuestion::Purpose::save : UserPrompt::FileQuestion::Purpose::open;
    question.title = forSaving ? "Save file" : "Open file";
    question.patterns = wildcard;

    if (start.isInt() || start.isInt64())
        question.start = findFolder (*owner->getController(), start);
    else if (const auto* object = ScriptingObjects::getFileObject (start))
        question.start = object->file;

    WeakCallbackHolder holder (owner, callback, 1);
    holder.holdStrongReference();

    owner->getController()->getLockFreeDispatcher().callOnMessageThread (owner->asProcessor(), [=] (Dispatchable*)
    {
        owner->getController()->getUserPrompt().askFile (question, [=] (const juce::File& file)
        {
            if (file == juce::File() || ! holder.isCallable())
                return;

            const juce::var argument (new ScriptFile (owner, forSaving ? addMissingExtension (file, wildcard) : file));
            holder.call ({ &argument, 1 });
        });

        return Dispatchable::Status::OK;
    });
}

} // namespace orva::ScriptingApi
