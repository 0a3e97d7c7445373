#include "core/threads/ScriptedPainting.h"
#include "core/threads/LockHelpers.h"

namespace orva
{

void ScriptedPainting::repaintLater (juce::Component* component)
{
    waiting[component] = component;
    hasWaiting = true;

    if (! isTimerRunning())
        startTimer (10);
}

void ScriptedPainting::timerCallback()
{
    const LockHelpers::TryLock lock (controller, LockHelpers::Type::ScriptLock);

    if (! lock.isLocked())
        return;

    // Panels that couldn't be painted at once have had some time to themselves.
    if (waiting.empty())
    {
        stopTimer();
        hasWaiting = false;
        return;
    }

    const auto& desktop = juce::Desktop::getInstance();

    const auto forEachWindow = [&] (auto&& function)
    {
        for (int i = desktop.getNumComponents(); --i >= 0;)
            function (*desktop.getComponent (i));
    };

    for (auto& [address, component] : std::exchange (waiting, {}))
    {
        if (component != nullptr)
            component->repaint();
        else if (address == nullptr)
            forEachWindow ([] (juce::Component& window) { window.repaint(); });
    }

    // While no other thread can take the scripts away
    forEachWindow ([] (juce::Component& window)
    {
        if (auto* peer = window.getPeer())
            peer->performAnyPendingRepaintsNow();
    });
}

} // namespace orva
