#pragma once

#include <map>
#include <set>
#include "core/controller/MainController.h"
#include "scripting/processors/JavascriptProcessor.h"
#include "studio/workbench/ScriptFiles.h"

namespace orva
{

class PresetXml;

/** The instrument that the workbench has opened, and what has been edited of it. Message thread.

    Each script is one text, whoever shows or uses it: one of the ScriptFiles, or what preset.xml holds of a module. It is saved as it was
    typed. The modules get their callbacks from it when it is compiled. Signal graphs know themselves whether somebody has edited them.

    Nothing here waits for a script. */
class EditedInstrument
{
public:
    /** The folder holds the readable files from which the instance was made. */
    EditedInstrument (MainController&, const juce::File& folder);

    MainController& getMainController() noexcept            { return *controller; }
    const juce::File& getFolder() const noexcept            { return folder; }
    ScriptFiles& getScriptFiles() noexcept                  { return files; }

    //==============================================================================
    /** The whole script of a module. Modules whose scripts come from the same file have the same one. */
    juce::CodeDocument& getScript (JavascriptProcessor& module)     { return findScript (module).document; }

    /** The name of its file, such as "Interface.js", or else the module's id. */
    juce::String getScriptName (JavascriptProcessor&) const;

    /** The other files in the folder of scripts, by their names, such as "Sound.js". */
    std::vector<std::pair<juce::String, juce::CodeDocument*>> getIncludedFiles();

    /** Ends a script that keeps the script lock. It is compiled with the next ones. */
    void stopEndlessScripts();

    /** Compiles the script of a module, and the scripts of others that were edited, with the texts as they are now. Reports on the
        message thread. */
    void compile (JavascriptProcessor& module, JavascriptProcessor::ResultCallback = {});

    /** Names a script that can't be compiled at all, since it lacks a callback. Empty when all have theirs. */
    juce::String findUnfinishedScript();

    //==============================================================================
    // A new instance reads what no compilation does: sounds, pictures, maps and preset.xml. What isn't saved yet goes on in it.

    /** Whether such files have changed since the instance was made. */
    bool hasNewFiles();

    /** The texts of which a new instance has to be made: preset.xml with the unsaved graphs, and the scripts as they are now. Fails when the modules of
        unsaved graphs aren't in that file any more. */
    juce::Result readTexts (juce::String& preset, juce::ValueTree& scripts);

    /** A preset with what somebody has turned. All else starts as the files say now. */
    juce::ValueTree copyTurnedKnobs() const;

    /** Before the old instance goes. Nothing may show it any more. */
    void leaveInstance();
    void enterInstance (MainController&);

    /** Where somebody was in a text, and in which text of a module, for views that come back to it. */
    struct Visit { int caret = 0, firstLine = 0; };
    std::map<const juce::CodeDocument*, Visit> visits;
    std::map<juce::String, juce::String> openTexts;

    //==============================================================================
    bool hasChanges();

    /** Whether a node's code was edited and not compiled since. It isn't saved before it is. */
    bool hasUncompiledNodes() const;

    /** The files that were edited here, but that another program has changed, too. Saving replaces what that has written. */
    juce::StringArray findFilesChangedTwice();

    /** Writes what was edited, and nothing else. What can't be written keeps nothing else from being saved. */
    juce::Result save();

private:
    /** The script and graphs that a module has got from here. */
    struct Module
    {
        juce::String callbacks;             // joined
        juce::String text;
        juce::String savedElement;          // what preset.xml says of it
    };

    /** The files that only a new instance reads. */
    struct OtherFiles
    {
        bool operator== (const OtherFiles&) const = default;

        juce::String preset, others;        // its text; names, sizes and times
    };

    static juce::String getId (JavascriptProcessor& module);
    std::vector<JavascriptProcessor*> findScriptModules() const;
    OtherFiles findOtherFiles() const;
    juce::String createPreset (const juce::String& present, std::vector<JavascriptProcessor*>& changedModules, juce::StringArray& problems);
    juce::File getPresetFile() const                            { return folder.getChildFile ("preset.xml"); }
    juce::String readPreset() const;
    OpenText& findScript (JavascriptProcessor&);
    void readFilesChangedOutside();
    juce::Result saveInPreset (PresetXml&, JavascriptProcessor&);

    MainController* controller;
    const juce::File folder;
    ScriptFiles files;
    std::map<juce::String, OpenText> scriptsInPreset;   // by the ids of their modules
    std::map<juce::String, Module> modules;         // by their ids
    OtherFiles playedFiles, seenFiles;              // of the instance, and when somebody has looked last

    // Between two instances
    std::set<juce::String> editedGraphs;            // the ids of their modules
    std::map<juce::String, juce::String> drafts;    // the code of nodes that isn't compiled, by "module/graph/node"

    JUCE_DECLARE_NON_COPYABLE (EditedInstrument)
};

} // namespace orva
