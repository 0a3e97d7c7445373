#pragma once

#include <map>
#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

class MainController;

/** Lets scripts draw on the message thread, which they must never hold up while they are busy elsewhere.

    What can't be drawn now shows something older and asks for `repaintLater`. Only the first one waits a moment: a window with a hundred
    scripted knobs would freeze for a second. As soon as the scripts are free, all are painted again, and the scripting thread makes room
    for that between two of its tasks. */
class ScriptedPainting : private juce::Timer
{
public:
    explicit ScriptedPainting (MainController& c) : controller (c) {}

    /** For the script lock, in seconds. */
    double getLongestWait() const noexcept      { return isWaiting() ? 0.0 : 0.01; }

    /** Null stands for all windows: what draws the items of a menu doesn't know where they are. */
    void repaintLater (juce::Component*);

    /** Any thread. */
    bool isWaiting() const noexcept             { return hasWaiting; }

private:
    void timerCallback() override;

    MainController& controller;
    std::map<juce::Component*, juce::Component::SafePointer<juce::Component>> waiting;
    std::atomic<bool> hasWaiting { false };
};

} // namespace orva
