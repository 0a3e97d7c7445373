#pragma once

#include <juce_gui_extra/juce_gui_extra.h>

namespace orva
{

/** The text of one callback of a script, as an editor shows it.

    The editor works on the document, on the message thread. All others use `getText` and `setText`, from any thread. */
class SnippetDocument : public juce::CodeDocument,
                        private juce::CodeDocument::Listener,
                        private juce::AsyncUpdater
{
public:
    /** The names of the parameters are separated by single blanks. */
    explicit SnippetDocument (const juce::Identifier& callbackName, const juce::String& parameterNames = {});
    ~SnippetDocument() override;

    /** The script of this callback: its empty form when there is nothing in it worth running. */
    juce::String getText() const;

    /** The document itself follows later when this isn't the message thread. `firstLine`: how many lines of the script stand before it. */
    void setText (const juce::String& newText, bool shouldClearUndoHistory, int firstLine = 0);

    /** The same behind as many empty lines as stand before it in the script: so errors name the line of the script. */
    juce::String getTextInPlace() const;

    /** Whether the callback has a body worth running. */
    bool isActive() const noexcept      { return active; }

    const juce::Identifier callbackName;
    const juce::StringArray parameterNames;

    /** The text of a callback that nobody has written yet. */
    const juce::String emptyText;

private:
    void codeDocumentTextInserted (const juce::String&, int) override    { noteDocumentChange(); }
    void codeDocumentTextDeleted (int, int) override                     { noteDocumentChange(); }
    void handleAsyncUpdate() override;
    void noteDocumentChange();
    void store (const juce::String&);

    juce::SpinLock lock;
    juce::String text;
    std::atomic<bool> active { false }, clearsUndoHistory { false };
    std::atomic<int> numLinesBefore { 0 };
    bool isTakingText = false;      // message thread only

    JUCE_DECLARE_NON_COPYABLE (SnippetDocument)
};

} // namespace orva
