#pragma once

#include <functional>

namespace orva::test
{

/** Delivers messages, timers and asynchronous updates until the condition holds.
    Returns false when it still doesn't after that time. Call it on the test's main thread. */
bool waitUntil (const std::function<bool()>& condition, int timeoutMilliseconds = 20000);

/** Delivers messages for that time, for checks that something does not happen. */
void pumpMessages (int milliseconds);

} // namespace orva::test
