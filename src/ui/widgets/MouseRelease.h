#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** Has the mouse let go of the widget that it holds in a component, and leave it. Call it before that closes: a widget that is deleted first never
    hears of its release, and what its press has begun, such as a note of a script, would go on for ever. A button isn't clicked by it. */
void releaseMouse (juce::Component&);

/** Does so when the host hides the window of an editor, which then hears nothing of the mouse any more. */
class HiddenWindowWatcher : private juce::MouseListener,
                            private juce::Timer
{
public:
    explicit HiddenWindowWatcher (juce::Component& editor);
    ~HiddenWindowWatcher() override;

private:
    void mouseDown (const juce::MouseEvent&) override       { startTimer (200); }
    void timerCallback() override;

    juce::Component& editor;
};

} // namespace orva
