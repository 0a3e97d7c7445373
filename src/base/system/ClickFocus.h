#pragma once

#include "base/system/DisplayEvents.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** Gives the keyboard to what is clicked in a window. Where the click has brought the window the keyboard, JUCE hands that to the component that had it before,
    or to the window itself, and what is typed next goes astray. */
class ClickFocus : private juce::MouseListener,
                   private juce::FocusChangeListener
{
public:
    explicit ClickFocus (juce::Component& w) : window (w)
    {
        window.addMouseListener (this, true);
        juce::Desktop::getInstance().addFocusChangeListener (this);
    }

    ~ClickFocus() override
    {
        juce::Desktop::getInstance().removeFocusChangeListener (this);
        window.removeMouseListener (this);
    }

private:
    void mouseDown (const juce::MouseEvent&) override   { clicked = juce::Component::getCurrentlyFocusedComponent(); }
    void mouseUp (const juce::MouseEvent&) override     { clicked = nullptr; }

    void globalFocusChanged (juce::Component* focused) override
    {
        if (clicked != nullptr && clicked != focused && ! clicked->isParentOf (focused) && (focused == &window || window.isParentOf (focused)))
            clicked->grabKeyboardFocus();
    }

    juce::Component& window;
    juce::Component::SafePointer<juce::Component> clicked;              ///< while the mouse is held there
    const juce::SharedResourcePointer<DisplayEvents> displayEvents;     ///< the change of the focus may wait for the next event, which lets go of the mouse
};

} // namespace orva
