#pragma once

#include "markdown/text/JavascriptTokeniser.h"
#include "studio/code/ScriptModuleHolder.h"
#include "studio/code/ScriptWatchTable.h"

namespace orva
{

/** The script of a module and the files that scripts include, one at a time, beside the values of its variables. The menu of these texts
    also leads to the callbacks. */
class ScriptView : public juce::Component
{
public:
    ScriptView (EditedInstrument&, JavascriptProcessor&);
    ~ScriptView() override;

    JavascriptCodeEditor* getEditor() const noexcept        { return editor.get(); }
    ScriptWatchTable& getWatchTable() noexcept              { return watchTable; }

    /** Opens the script or a file by its name, or the script at a callback. */
    void showText (const juce::String& name);

    /** The first line is 1. */
    void showLine (const juce::String& name, int line);

    void resized() override;

private:
    void findTexts();
    void openChosenText();
    void rememberPlace();
    void searchAllTexts();
    void showPlace (const DebugableObjectBase::Location&);

    EditedInstrument& instrument;
    JavascriptProcessor& module;
    const juce::String moduleId { module.getTaskProcessor()->getId() };
    ScriptModuleHolder holder;
    JavascriptTokeniser tokeniser;

    struct Text
    {
        juce::String name;
        juce::CodeDocument* document;
        int callback = 0;       // of the script, where this leads
    };

    std::vector<Text> texts;
    juce::ComboBox menu;
    juce::Label keys;
    std::unique_ptr<JavascriptCodeEditor> editor;
    ScriptWatchTable watchTable;

    juce::StretchableLayoutManager layout;
    juce::StretchableLayoutResizerBar divider { &layout, 1, true };
};

} // namespace orva
