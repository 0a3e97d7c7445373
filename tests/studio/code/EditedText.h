#pragma once

#include "studio/code/AutoCompletePopup.h"
#include "tests/support/OffscreenWindow.h"

namespace orva::test
{

/** A code editor on a text, with the keyboard. In texts "|" is the caret, and "<" and ">" around something select it. */
struct EditedText
{
    explicit EditedText (const juce::String& text, ApiProviderBase::Holder* holder = nullptr)
        : editor (document, nullptr, holder, "text")
    {
        document.setNewLineCharacters ("\n");
        document.replaceAllContent (text.removeCharacters ("|<>"));
        document.clearUndoHistory();
        editor.setSize (900, 500);
        window.emplace (editor);
        editor.grabKeyboardFocus();

        if (const auto selection = text.removeCharacters ("|"); selection.containsChar ('<'))
            editor.selectRegion ({ document, selection.indexOfChar ('<') }, { document, selection.indexOfChar ('>') - 1 });
        else
            editor.moveCaretTo ({ document, juce::jmax (0, text.indexOfChar ('|')) }, false);
    }

    void press (int keyCode, int modifiers = 0)     { window->pressKey (juce::KeyPress (keyCode, modifiers, 0)); }

    void type (const juce::String& text)
    {
        for (auto c = text.getCharPointer(); ! c.isEmpty(); ++c)
            window->pressKey (*c == '\n' ? juce::KeyPress (juce::KeyPress::returnKey) : juce::KeyPress (static_cast<int> (*c), 0, *c));
    }

    /** The text with its caret, and with the selection if there is one. */
    juce::String toString() const
    {
        const auto text = document.getAllContent();
        const auto selected = editor.getHighlightedRegion();

        if (! selected.isEmpty())
            return text.substring (0, selected.getStart()) + "<" + text.substring (selected.getStart(), selected.getEnd()) + ">" + text.substring (selected.getEnd());

        return text.substring (0, editor.getCaretPosition()) + "|" + text.substring (editor.getCaretPosition());
    }

    juce::CodeDocument document;
    JavascriptCodeEditor editor;
    std::optional<OffscreenWindow> window;
};

} // namespace orva::test
