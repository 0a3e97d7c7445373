#include "ui/widgets/MouseRelease.h"
#include "base/system/HostWindow.h"

namespace orva
{

/** For a component whose window has gone first. */
static juce::MouseEvent makeEvent (const juce::MouseInputSource& source, juce::Component& component)
{
    using Source = juce::MouseInputSource;
    const auto toLocal = [&] (juce::Point<float> position) { return component.getLocalPoint (nullptr, position); };
    return { source, toLocal (source.getScreenPosition()), juce::ModifierKeys::currentModifiers, Source::defaultPressure, Source::defaultOrientation,
             Source::defaultRotation, Source::defaultTiltX, Source::defaultTiltY, &component, &component, juce::Time::getCurrentTime(),
             toLocal (source.getLastMouseDownPosition()), source.getLastMouseDownTime(), 1, source.hasMovedSignificantlySincePressed() };
}

static void moveMouse (const juce::MouseInputSource& source, juce::ComponentPeer& window, juce::Point<float> position)
{
    using Source = juce::MouseInputSource;
    window.handleMouseEvent (source.getType(), position, juce::ModifierKeys::currentModifiers, Source::defaultPressure, Source::defaultOrientation,
                             juce::Time::currentTimeMillis(), {}, source.getIndex());
}

static void release (const juce::MouseInputSource& source, juce::Component& held)
{
    // A press that doesn't end on the button is no click.
    if (auto* button = dynamic_cast<juce::Button*> (&held))
        button->setState (juce::Button::buttonNormal);

    if (auto* window = held.getPeer())
    {
        juce::ModifierKeys::currentModifiers = juce::ModifierKeys::currentModifiers.withoutMouseButtons();      // else the next movement would press what is there by then
        moveMouse (source, *window, window->globalToLocal (source.getRawScreenPosition()));
    }
    else
    {
        held.mouseUp (makeEvent (source, held));
    }
}

/** What a script lights up under the mouse would still be lit when the window opens again. */
static void leave (const juce::MouseInputSource& source, juce::Component& left)
{
    if (auto* window = left.getPeer())
        moveMouse (source, *window, { -1.0e4f, -1.0e4f });
    else
        left.mouseExit (makeEvent (source, left));
}

void releaseMouse (juce::Component& closing)
{
    for (const auto& source : juce::Desktop::getInstance().getMouseSources())
    {
        const auto findInside = [&]
        {
            auto* found = source.getComponentUnderMouse();
            return found == &closing || closing.isParentOf (found) ? found : nullptr;
        };

        if (auto* held = findInside(); held != nullptr && source.isDragging())
            release (source, *held);

        if (auto* left = findInside())
            leave (source, *left);
    }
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
