#pragma once

#include "studio/code/JavascriptCodeEditor.h"
#include "studio/workbench/EditedInstrument.h"

namespace orva
{

/** The items in the menu of a script editor beside editing: saving and loading whole scripts, moving code to files and back. */
class ScriptEditorActions
{
public:
    /** `showFile` opens an included file. All this must live as long as the editors whose menus it serves. */
    ScriptEditorActions (EditedInstrument&, JavascriptProcessor&, std::function<void (const juce::String& name)> showFile);

    void addItems (juce::PopupMenu&, const juce::CodeEditorComponent&) const;
    void perform (int itemId, juce::CodeEditorComponent&);

    /** The script without comments and white space that it doesn't need. One with an error stays as it is. */
    static juce::String stripScript (const juce::String& script);

private:
    using Editor = juce::CodeEditorComponent;

    void saveToFile (Editor&);
    void loadFromFile (Editor&);
    void loadFromClipboard (Editor&);
    void createFactoryMethod (Editor&);
    void replaceAddingByGetting (Editor&);
    void moveSelectionToFile (Editor&);
    void replaceIncludeByFile (Editor&);
    void exportCompressed (Editor&);
    void importCompressed (Editor&);

    juce::String getScript() const;
    juce::String getScriptWithIncludes() const;
    juce::String expandIncludeStatements (const juce::String& code, juce::StringArray& inserted) const;
    void takeScript (const juce::String&);

    /** Wraps what happens after a question: not at all if the editor is gone by then. */
    template <typename Function>
    static auto whileOpen (Editor& editor, Function function)
    {
        return [safe = juce::Component::SafePointer<Editor> (&editor), function] (auto&&... answer)
        {
            if (safe != nullptr)
                function (*safe, answer...);
        };
    }

    EditedInstrument& instrument;
    JavascriptProcessor& module;
    UserPrompt& prompt;
    const std::function<void (const juce::String&)> showFile;
};

} // namespace orva
