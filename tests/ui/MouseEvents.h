#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva::test
{

/** Presses, drags and releases the mouse on a component without a screen. */
class MadeMouse
{
public:
    explicit MadeMouse (juce::Component& c) : component (c) {}

    void press (juce::Point<float> position, int flags = juce::ModifierKeys::leftButtonModifier)
    {
        downPosition = position;
        modifiers = flags;
        component.mouseDown (makeEvent (position));
    }

    void drag (juce::Point<float> position)       { component.mouseDrag (makeEvent (position)); }
    void release (juce::Point<float> position)    { component.mouseUp (makeEvent (position)); }

    /** The whole gesture. */
    void dragFromTo (juce::Point<float> from, juce::Point<float> to, int flags = juce::ModifierKeys::leftButtonModifier)
    {
        press (from, flags);
        drag (to);
        release (to);
    }

    juce::MouseEvent makeEvent (juce::Point<float> position) const
    {
        const auto now = juce::Time::getCurrentTime();
        return { juce::Desktop::getInstance().getMainMouseSource(), position, modifiers, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f,
                 &component, &component, now, downPosition, now, 1, position != downPosition };
    }

private:
    juce::Component& component;
    juce::Point<float> downPosition;
    juce::ModifierKeys modifiers;
};

} // namespace orva::test
