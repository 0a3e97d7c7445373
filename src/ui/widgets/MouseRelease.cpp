#include "ui/widgets/MouseRelease.h"
#include "base/system/HostWindow.h"

namespace orva
{

static void release (const juce::MouseInputSource& source, juce::Component& held)
{
    using Source = juce::MouseInputSource;

    // A press that doesn't end on the button is no click.
    if (auto* button = dynamic_cast<juce::Button*> (&held))
        button->setState (juce::Button::buttonNormal);

    const auto modifiers = juce::ModifierKeys::currentModifiers.withoutMouseButtons();
    const auto now = juce::Time::getCurrentTime();

    if (auto* peer = held.getPeer())
    {
        juce::ModifierKeys::currentModifiers = modifiers;       // else the next movement would press what is there by then
        return peer->handleMouseEvent (source.getType(), peer->globalToLocal (source.getRawScreenPosition()), modifiers, Source::defaultPressure,
                                       Source::defaultOrientation, now.toMilliseconds(), {}, source.getIndex());
    }

    // The window has gone first.
    const auto toLocal = [&held] (juce::Point<float> position) { return held.getLocalPoint (nullptr, position); };
    held.mouseUp ({ source, toLocal (source.getScreenPosition()), juce::ModifierKeys::currentModifiers, Source::defaultPressure, Source::defaultOrientation,
                    Source::defaultRotation, Source::defaultTiltX, Source::defaultTiltY, &held, &held, now,
                    toLocal (source.getLastMouseDownPosition()), source.getLastMouseDownTime(), 1, source.hasMovedSignificantlySincePressed() });
}

void releaseMouse (juce::Component& closing)
{
    for (const auto& source : juce::Desktop::getInstance().getMouseSources())
        if (auto* held = source.isDragging() ? source.getComponentUnderMouse() : nullptr; held != nullptr && (held == &closing || closing.isParentOf (held)))
            release (source, *held);
}

//==============================================================================
HiddenWindowWatcher::HiddenWindowWatcher (juce::Component& e) : editor (e)
{
    editor.addMouseListener (this, true);
}

HiddenWindowWatcher::~HiddenWindowWatcher()
{
    editor.removeMouseListener (this);
}

void HiddenWindowWatcher::timerCallback()
{
    if (! juce::Desktop::getInstance().getMainMouseSource().isDragging())
        return stopTimer();

    if (HostWindow (editor).isHidden())
        releaseMouse (editor);
}

} // namespace orva
