#pragma once

#include "base/notices/GroupedTimer.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** Hands on what the display has told, as long as it exists. JUCE looks for events when new ones arrive, but whatever asks the display something
    may have read some by then, and these wait for the next one: what lay below a closed dialog was only painted when the mouse moved.
    Message thread. */
class DisplayEvents : private GroupedTimer
{
public:
    DisplayEvents();

    /** The clock behind the times of clicks stands still while a laptop sleeps, and JUCE never sets it. So this tells by itself when it has seen
        a new one. */
    bool wasJustClicked();

private:
    void timerCallback() override;

    juce::Time lastClick = juce::Desktop::getInstance().getMainMouseSource().getLastMouseDownTime();
    std::optional<juce::uint32> timeOfClick;
};

} // namespace orva
