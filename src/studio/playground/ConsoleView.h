#pragma once

#include "snex/runtime/DebugHandler.h"
#include "studio/playground/SnexTokenisers.h"

namespace snex::jit
{

/** Shows what the compiler tells and what programs print. Any thread may write. */
class ConsoleView final : public juce::Component,
                          public DebugHandler,
                          private juce::AsyncUpdater
{
public:
    ConsoleView();
    ~ConsoleView() override                 { cancelPendingUpdate(); }

    void logMessage (const juce::String&) override;
    juce::String getText() const            { return document.getAllContent(); }

    void resized() override                 { editor.setBounds (getLocalBounds()); }

private:
    void handleAsyncUpdate() override;

    juce::CriticalSection lock;
    juce::String newText;

    juce::CodeDocument document;
    CompilerLogTokeniser tokeniser;
    juce::CodeEditorComponent editor { document, &tokeniser };
};

} // namespace snex::jit
