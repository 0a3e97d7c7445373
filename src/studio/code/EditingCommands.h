#pragma once

#include <juce_gui_extra/juce_gui_extra.h>

namespace orva
{

/** How lines of code are indented, from the lines above a position.

    `blockIndent` becomes the white space of the line that opens the block around the position, `lastLineIndent` that with which
    a new line goes on there. False outside of all blocks, where `blockIndent` is left alone. */
bool findEnclosingBlockIndent (juce::CodeDocument::Position, const juce::String& indentUnit, juce::String& blockIndent, juce::String& lastLineIndent);

/** Call it with a key before the editor handles that: adds the closing character of a pair, types over one that is there
    already, and deletes both halves of an empty pair together. */
void handleCharacterPair (juce::CodeEditorComponent&, const juce::KeyPress&, juce::juce_wchar openChar, juce::juce_wchar closeChar);

/** The sum of the weights of all characters in the document. */
template <typename Function>
int sumCharacters (const juce::CodeDocument& document, Function&& getWeight)
{
    auto sum = 0;

    for (int i = 0; i < document.getNumLines(); ++i)
        for (auto c = document.getLine (i).getCharPointer(); ! c.isEmpty();)
            sum += getWeight (c.getAndAdvance());

    return sum;
}

/** The commands of code editors on whole lines. Each can be undone in one step. */
struct LineCommands
{
    /** Comments the selected lines out or in again, as the first of them asks for. */
    static void toggleCommentOfSelection (juce::CodeEditorComponent&);

    /** Does so at the first character of the caret's line. */
    static void toggleCommentOfLine (juce::CodeEditorComponent&);

    static void cutLine (juce::CodeEditorComponent&);
    static void copyLine (juce::CodeEditorComponent&);
};

} // namespace orva
