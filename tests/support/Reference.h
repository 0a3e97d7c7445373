#pragma once

#include <juce_core/juce_core.h>
#include <functional>

namespace orva::test
{

/** Compares a result with a committed file: a missing or different one fails the test and leaves the actual
    result in `out/`; with ORVA_ACCEPT=1 in the environment the actual result becomes the committed file.
    `difference` says in words how the result differs from that file, or nothing. */
void checkAgainstReference (const juce::String& pathBelowTests,
                            const std::function<void (const juce::File&)>& write,
                            const std::function<juce::String (const juce::File&)>& difference);

} // namespace orva::test
