#pragma once

#include <juce_events/juce_events.h>

namespace orva
{

/** The timer of automatic backups, as the settings want it. An instance that only plays has nothing to back up: its host
    keeps its state. */
class AutoSaver : public juce::Timer
{
public:
    /** Outside of 1 to 30 minutes it is every five minutes. */
    void restart (int minutes)    { startTimer (60000 * (minutes >= 1 && minutes <= 30 ? minutes : 5)); }

private:
    void timerCallback() override {}
};

} // namespace orva
