#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva::test
{

/** A mouse event as a component gets it, for tests without a display. Buttons ignore them: use `triggerClick`. */
inline juce::MouseEvent makeMouseEvent (juce::Component& component, juce::Point<float> position, juce::Point<float> pressedAt,
                                        juce::ModifierKeys modifiers = juce::ModifierKeys::leftButtonModifier, int numClicks = 1)
{
    using Source = juce::MouseInputSource;
    const auto now = juce::Time::getCurrentTime();

    return { juce::Desktop::getInstance().getMainMouseSource(), position, modifiers, Source::defaultPressure, Source::defaultOrientation,
             Source::defaultRotation, Source::defaultTiltX, Source::defaultTiltY, &component, &component, now, pressedAt, now,
             numClicks, position != pressedAt };
}

inline void pressMouse (juce::Component& c, juce::Point<float> at, juce::ModifierKeys modifiers = juce::ModifierKeys::leftButtonModifier)
{
    c.mouseDown (makeMouseEvent (c, at, at, modifiers));
}

inline void click (juce::Component& c, juce::Point<float> at, juce::ModifierKeys modifiers = juce::ModifierKeys::leftButtonModifier)
{
    pressMouse (c, at, modifiers);
    c.mouseUp (makeMouseEvent (c, at, at, modifiers));
}

/** Presses, moves and releases. */
inline void drag (juce::Component& c, juce::Point<float> from, juce::Point<float> to, juce::ModifierKeys modifiers = juce::ModifierKeys::leftButtonModifier)
{
    pressMouse (c, from, modifiers);
    c.mouseDrag (makeMouseEvent (c, to, from, modifiers));
    c.mouseUp (makeMouseEvent (c, to, from, modifiers));
}

/** A picture of the component at this scale. */
inline juce::Image takePicture (juce::Component& c, float scale = 1.0f)
{
    return c.createComponentSnapshot (c.getLocalBounds(), true, scale);
}

} // namespace orva::test
