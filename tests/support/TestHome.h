#pragma once

#include <juce_core/juce_core.h>

namespace orva::test
{

/** The running test's own, at first empty home folder. Settings and temporary files land in it, because `HOME` and
    `TMPDIR` point there. It is deleted when the test ends. */
juce::File testHome();

/** A file that is committed beside the tests, such as "core/data/held-chord.mid". */
juce::File testFile (const juce::String& pathBelowTests);

} // namespace orva::test
