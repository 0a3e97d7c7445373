#pragma once

#include <map>
#include "core/controller/MainController.h"
#include "scripting/processors/JavascriptProcessor.h"

namespace orva
{

class PresetXml;

/** The instrument that the workbench has opened, and what has been edited of it. Message thread.

    Scripts are edited in their documents: those of a module in its SnippetDocuments, included files in the ones below. Signal
    graphs know themselves whether somebody has edited them. */
class EditedInstrument
{
public:
    /** The folder holds the readable files from which the instance was made. */
    EditedInstrument (MainController&, const juce::File& folder);

    MainController& getMainController() noexcept            { return controller; }
    const juce::File& getFolder() const noexcept            { return folder; }

    /** Included files by their names, such as "Sound.js". Files that are the script of a module aren't among them. */
    std::vector<std::pair<juce::String, juce::CodeDocument*>> getIncludedFiles();

    /** Writes a file that scripts can include, or replaces it. */
    juce::Result writeIncludedFile (const juce::String& name, const juce::String& text);
    juce::File getScriptFolder() const                      { return folder.getChildFile ("scripts"); }

    /** Compiles the script of a module with the texts as they are now. Reports on the message thread. */
    void compile (JavascriptProcessor& module, JavascriptProcessor::ResultCallback = {});

    bool hasChanges();

    /** Whether a node's code was edited and not compiled since. It isn't saved before it is. */
    bool hasUncompiledNodes() const;

    /** The files that were edited here, but that another program has changed, too. Saving replaces what that has written. */
    juce::StringArray findFilesChangedTwice();

    /** Writes what was edited, and nothing else. */
    juce::Result save();

private:
    struct IncludedFile
    {
        // Not the save point of the document: that takes an edit after an undone one for the saved text.
        bool isEdited() const       { return document.getAllContent() != savedText; }

        juce::CodeDocument document;
        juce::String savedText;
    };

    static juce::String getId (JavascriptProcessor& module);
    static juce::String getScript (JavascriptProcessor& module);
    static bool hasEditedGraph (JavascriptProcessor& module);
    bool isEdited (JavascriptProcessor& module);
    std::vector<JavascriptProcessor*> findScriptModules() const;
    std::vector<JavascriptProcessor*> findModulesOfFile (const juce::String& name) const;
    juce::String getExternalScriptName (JavascriptProcessor&) const;
    juce::File getScriptFile (const juce::String& name) const   { return getScriptFolder().getChildFile (name); }
    juce::File getPresetFile() const                            { return folder.getChildFile ("preset.xml"); }
    void readNewFiles();
    void readFilesChangedOutside();

    // Steps of saving
    using Texts = std::map<juce::String, juce::String>;
    juce::Result collectEdits (PresetXml&, Texts& newScripts, Texts& newFiles);
    juce::Result writeFiles (const Texts&);
    void rememberSaved (const PresetXml&, const Texts& newScripts);

    MainController& controller;
    const juce::File folder;
    std::map<juce::String, IncludedFile> files;

    // Of modules, by their ids: their scripts, and what preset.xml said of them
    std::map<juce::String, juce::String> savedScripts, savedModules;

    JUCE_DECLARE_NON_COPYABLE (EditedInstrument)
};

} // namespace orva
