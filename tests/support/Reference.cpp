#include "tests/support/Reference.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>

namespace orva::test
{

/** The command that takes the new result. In names of tests a comma would end the pattern. */
static juce::String getAcceptingCommand()
{
    const auto& options = *doctest::getContextOptions();
    return "ORVA_ACCEPT=1 " + juce::String (options.binary_name.c_str()) + " -tc=\"" + juce::String (options.currentTest->m_name).replaceCharacter (',', '?') + "\"";
}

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
    FAIL_CHECK (path.toStdString() << ": " << problem.toStdString() << ". The actual result is " << actual.getFullPathName().toStdString()
                     << "\nIf it is as it should be, this makes it the committed one: " << getAcceptingCommand().toStdString());
}

} // namespace orva::test
