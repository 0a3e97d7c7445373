#pragma once

#include "markdown/text/JavascriptTokeniser.h"
#include "studio/code/ScriptModuleHolder.h"
#include "studio/code/ScriptWatchTable.h"

namespace orva
{

/** The callbacks of a script module and the files that scripts include, one at a time, beside the values of its variables. */
class ScriptView : public juce::Component
{
public:
    ScriptView (EditedInstrument&, JavascriptProcessor&);
    ~ScriptView() override;

    JavascriptCodeEditor* getEditor() const noexcept        { return editor.get(); }
    ScriptWatchTable& getWatchTable() noexcept              { return watchTable; }

    /** Opens a callback or file by its name. */
    void showText (const juce::String& name);

    void resized() override;

private:
    void findTexts();
    void openEditor();
    void showPlace (const DebugableObjectBase::Location&);

    EditedInstrument& instrument;
    JavascriptProcessor& module;
    ScriptModuleHolder holder;
    JavascriptTokeniser tokeniser;

    std::vector<std::pair<juce::String, juce::CodeDocument*>> texts;
    juce::ComboBox menu;
    juce::Label keys;
    std::unique_ptr<JavascriptCodeEditor> editor;
    ScriptWatchTable watchTable;

    juce::StretchableLayoutManager layout;
    juce::StretchableLayoutResizerBar divider { &layout, 1, true };
};

} // namespace orva
