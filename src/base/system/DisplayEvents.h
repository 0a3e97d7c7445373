#pragma once

#include "base/notices/GroupedTimer.h"

namespace orva
{

/** Hands on what the display has told, as long as it exists. JUCE looks for events when new ones arrive, but whatever asks the display something
    may have read some by then, and these wait for the next one: what lay below a closed dialog was only painted when the mouse moved.
    Message thread. */
class DisplayEvents : private GroupedTimer
{
public:
    DisplayEvents();

private:
    void timerCallback() override;
};

} // namespace orva
