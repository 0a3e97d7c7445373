#pragma once

#include <set>
#include "base/prompts/UserPrompt.h"
#include "studio/code/JavascriptCodeEditor.h"
#include "studio/code/ScriptWatchTable.h"
#include "studio/playground/BreakpointDataProvider.h"
#include "studio/playground/CallbackStateComponent.h"
#include "studio/playground/ConsoleView.h"
#include "studio/playground/Graph.h"
#include "studio/playground/PanelColumn.h"
#include "studio/playground/ParameterList.h"
#include "studio/playground/PlaygroundRun.h"

namespace snex::jit
{

/** Where the code of signal nodes is written, and test programs for the language.

    F5 compiles and runs the text. The code of a node is tried on a test signal, and when that has ended, the node gets it. A program with
    a test header runs as a test; Shift+F5 saves it, too. "Console.stop (condition)" halts a program, F10 lets it go on. */
class SnexPlayground : public juce::Component,
                       public orva::ApiProviderBase::Holder,
                       private BreakpointHandler::Listener
{
public:
    /** @param code             the text, which is written back
        @param bufferHandler    the node's tables and audio files, or null without a node: then an empty text begins as a test program */
    SnexPlayground (const juce::Value& code, std::unique_ptr<BufferHandler>, orva::UserPrompt&);
    ~SnexPlayground() override;

    /** Stops the program instead if one is running. */
    void compileOrStop();
    void resume();

    orva::JavascriptCodeEditor& getEditor() noexcept            { return codeEditor; }
    juce::String getResultText() const                          { return resultLabel.getText(); }
    bool isBusy() const noexcept                                { return run.isBusy(); }

    void paint (juce::Graphics&) override;
    void resized() override;
    bool keyPressed (const juce::KeyPress&) override;

    orva::ApiProviderBase* getApiProvider() override            { return &program; }
    juce::ValueTree buildApiTree() override;
    void paintOverEditor (const juce::Identifier&, juce::Graphics&, orva::JavascriptCodeEditor*) override;

protected:
    /** Why the node doesn't play the code that it has just got, or nothing. */
    virtual juce::String findNodeError() const                  { return {}; }

private:
    struct ButtonLaf final : juce::LookAndFeel_V3
    {
        void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool isHighlighted, bool isDown) override;
        void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
    };

    void setUpEditors();
    void setUpPanels();
    RunSettings getSettings() const;
    void compile();
    juce::String getMessage (const RunOutcome&) const;
    void saveTest();
    void selectorChanged();
    void runHasEnded (const RunOutcome&);
    void showBusy();
    void showWarnings (const std::vector<CompilerWarning>&);
    void breakpointsChanged (BreakpointHandler&, bool isRunning) override;

    ButtonLaf buttonLookAndFeel;
    orva::PopupLookAndFeel popupLookAndFeel;
    orva::UserPrompt& prompt;

    const bool isOfNode;
    juce::Value codeValue;
    juce::CodeDocument codeDocument, assemblyDocument;
    juce::CPlusPlusCodeTokeniser codeTokeniser;
    AssemblyTokeniser assemblyTokeniser;

    GlobalScope scope;
    BreakpointDataProvider breakpointProvider { scope.breakpointHandler };
    JitObject program;              // that was compiled last, for completion
    int pausedLineNumber = -1;
    std::set<int> warningLines;     // of the text that was compiled last
    bool wasAskedToCompile = false;

    PanelColumn panels;
    std::vector<juce::TextButton*> panelButtons;        // from left to right
    Graph signalGraph;
    CallbackStateComponent callbackStateView;
    ParameterList parameterList;
    orva::ScriptWatchTable watchTable;
    juce::CodeEditorComponent assemblyView { assemblyDocument, &assemblyTokeniser };
    ConsoleView consoleView;
    orva::JavascriptCodeEditor codeEditor { codeDocument, &codeTokeniser, this, "SnexCode" };

    juce::Label resultLabel;
    juce::TextButton compileButton { "Compile" }, resumeButton { "Resume" };

    PlaygroundRun run;              // goes first
};

} // namespace snex::jit
