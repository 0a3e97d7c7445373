#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** The host's window around an editor, as the display knows it. Made where it is needed: it may be another one soon. */
class HostWindow
{
public:
    explicit HostWindow (const juce::Component& editor);
    ~HostWindow();

    /** Gives the host a key, and with it the keyboard. False where there is no other program around the editor, and when the key came
        from the host, which would pass it on again. */
    bool pressKey (const juce::KeyPress&);

    /** Hosts may hide the window without a word to the editor in it. */
    bool isHidden();

private:
    class Display;
    std::unique_ptr<Display> display;       ///< null without a window
};

} // namespace orva
