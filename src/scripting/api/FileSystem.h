#pragma once

#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/ApiClass.h"
#include "scripting/engine/api/ScriptingObject.h"

namespace orva { class MainController; }

namespace orva::ScriptingApi
{

/** "FileSystem": the folders of the instrument and of the user, and the system's file dialogs. */
class FileSystem : public ScriptingObject,
                   public ApiClass
{
public:
    enum Folder
    {
        AudioFiles = 0,
        Expansions,
        Samples,
        UserPresets,
        AppData,
        UserHome,
        Documents,
        Desktop,
        Downloads
    };

    explicit FileSystem (ProcessorWithScriptingContent*);

    juce::Identifier getObjectName() const override     { return "FileSystem"; }

    /** Nothing when there is no such folder. */
    juce::var getFolder (int folder) const;

    /** Makes the folder of a file that a script is about to write. Only within our own folders: one that is missing elsewhere may be on a
        disk that isn't there now. */
    static void createFolderOf (MainController&, const juce::File&);

    juce::var findFiles (const juce::var& folder, const juce::String& wildcard, bool recursive) const;

    /** Returns at once, and calls the function with the file if the user has chosen one. The dialog begins in a folder of ours, or in
        that of a file object. */
    void browse (const juce::var& start, bool forSaving, const juce::String& wildcard, const juce::var& callback) const;

private:
    static juce::File findFolder (MainController&, int folder);
    juce::var createFileObject (const juce::File&) const;
};

} // namespace orva::ScriptingApi
