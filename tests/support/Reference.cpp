#include "tests/support/Reference.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>

namespace orva::test
{

void checkAgainstReference (const juce::String& path,
                            const std::function<void (const juce::File&)>& write,
                            const std::function<juce::String (const juce::File&)>& difference)
{
    const auto reference = testFile (path);

    if (juce::SystemStats::getEnvironmentVariable ("ORVA_ACCEPT", {}) == "1")
    {
        write (reference);
        return;
    }

    const auto problem = reference.existsAsFile() ? difference (reference) : juce::String ("the committed file is missing");

    if (problem.isEmpty())
        return;

    const auto actual = testFile ("../out").getChildFile (path);
    write (actual);
    FAIL_CHECK (path.toStdString() << ": " << problem.toStdString() << ". The actual result is " << actual.getFullPathName().toStdString());
}

} // namespace orva::test
