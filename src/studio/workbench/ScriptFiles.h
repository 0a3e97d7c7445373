#pragma once

#include <map>
#include "studio/workbench/OpenText.h"

namespace orva
{

/** The files in an instrument's folder "scripts", with their texts as they are edited here. Makers may use an editor of their own as well, so
    files change, come and go at any time. Names are paths below the folder, such as "Sound.js". */
class ScriptFiles
{
public:
    explicit ScriptFiles (const juce::File& f) : folder (f) {}

    const juce::File& getFolder() const noexcept                { return folder; }
    bool contains (const juce::String& name) const              { return files.contains (name); }

    /** Null for a name that no file had when the folder was read last. */
    OpenText* find (const juce::String& name);

    std::vector<std::pair<juce::String, juce::CodeDocument*>> getDocuments();

    /** The texts as they are now, as MainController::setExternalScripts takes them, without those that nobody would write again. */
    juce::ValueTree copyTexts() const;

    //==============================================================================
    /** Opens files that have come since. */
    void readNewFiles();

    /** Takes the present text of all files that nobody has edited here. */
    void readFilesChangedOutside();

    /** The files that were edited here, but that another program has changed, too. */
    juce::StringArray findFilesChangedTwice() const;

    /** Replaces the texts of these files by what another program has written. Undoing brings them back. */
    void takeFromDisk (const juce::StringArray& names);

    /** The files that another program has deleted, until somebody says what happens to them. Their texts are here still. */
    juce::StringArray findDeletedFiles() const;

    /** Saving writes them again, or leaves them deleted. */
    void keepDeletedFiles (const juce::StringArray& names, bool shouldWrite);

    //==============================================================================
    bool hasChanges() const;

    /** Writes a file that scripts can include, or replaces it. */
    juce::Result write (const juce::String& name, const juce::String& text);

    /** Writes what was edited, and tells what can't be written. */
    juce::StringArray save();

private:
    struct File : OpenText
    {
        bool hasToBeWritten() const         { return isMissing || isEdited(); }

        bool isMissing = false, mayBeDeleted = false;
    };

    juce::File getFile (const juce::String& name) const;

    const juce::File folder;
    std::map<juce::String, File> files;
};

} // namespace orva
