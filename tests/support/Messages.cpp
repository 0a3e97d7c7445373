#include "tests/support/Messages.h"

#include <juce_events/juce_events.h>

namespace orva::test
{

bool waitUntil (const std::function<bool()>& condition, int timeoutMilliseconds)
{
    const auto end = juce::Time::getMillisecondCounterHiRes() + timeoutMilliseconds;

    while (! condition())
    {
        if (juce::Time::getMillisecondCounterHiRes() > end)
            return false;

        pumpMessages (1);
    }

    return true;
}

void pumpMessages (int milliseconds)
{
    juce::MessageManager::getInstance()->runDispatchLoopUntil (milliseconds);
}

} // namespace orva::test
