#pragma once

#include "tests/support/RealtimeWatch.h"

#include <doctest/doctest.h>

namespace orva::test
{

/** Fails the test when its scope allocates, frees memory, takes a blocking lock or throws on this thread.
    Keep doctest's own macros out of that scope, since they allocate.

        {
            RealtimeGuard guard ("rendering a block");
            synth.renderNextBlock (buffer);
        }
*/
class RealtimeGuard
{
public:
    explicit RealtimeGuard (std::string nameOfStretch) : name (std::move (nameOfStretch)) {}

    ~RealtimeGuard()
    {
        watch.stop();

        if (watch.numViolations() > 0)
            FAIL_CHECK (name << " is not fit for the audio thread, " << watch.numViolations() << " times. First: " << watch.describeFirst());
    }

private:
    std::string name;
    RealtimeWatch watch;
};

} // namespace orva::test
