#pragma once

#include <juce_gui_extra/juce_gui_extra.h>

namespace orva
{

/** Shows the prints and mistakes of scripts. A double click on a line goes to the place that it names. */
class ScriptConsole : public juce::CodeEditorComponent
{
public:
    /** `showLine` gets the name of a script, and the number of the line, from 1. */
    ScriptConsole (juce::CodeDocument&, std::function<void (const juce::String& script, int line)> showLine);

    void showEnd()                              { scrollToLine (juce::jmax (0, getDocument().getNumLines() - getNumLinesOnScreen())); }
    void mouseDoubleClick (const juce::MouseEvent&) override;

    struct Place
    {
        juce::String script;
        int line = 0;
    };

    /** The place that a line names, as in "Sound.js:12:5: ..." or "Sound.js (12): ...". The line is 0 without one. */
    static Place findPlace (const juce::String& text);

private:
    const std::function<void (const juce::String&, int)> showLine;
};

} // namespace orva
