#pragma once

#include <juce_gui_extra/juce_gui_extra.h>

namespace orva
{

/** A text that is open in the workbench, and what its file holds of it. */
struct OpenText
{
    /** The file holds this, and nobody has edited it yet. */
    void reset (const juce::String& content);

    /** Changes only what differs, so that carets stay at their places. Can be undone. */
    void replace (const juce::String& content);

    // Not the save point of the document: that takes an edit after an undone one for the saved text.
    bool isEdited() const       { return document.getAllContent() != savedText; }

    juce::CodeDocument document;
    juce::String savedText;
};

/** Writes the text with the line ends that it has. Links stay links. */
juce::Result writeText (const juce::File& fileOrLink, const juce::String& text);

} // namespace orva
