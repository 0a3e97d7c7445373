#include <doctest/doctest.h>
#include <juce_core/juce_core.h>

namespace
{
class Runner : public juce::UnitTestRunner
{
    void logMessage (const juce::String&) override {}
};
}

TEST_CASE ("unit tests that classes registered with JUCE")
{
    Runner runner;
    runner.setAssertOnFailure (false);
    runner.runTests (juce::UnitTest::getAllTests(), 1);

    for (int i = 0; i < runner.getNumResults(); ++i)
    {
        const auto& result = *runner.getResult (i);
        INFO (result.unitTestName.toStdString() << ", " << result.subcategoryName.toStdString() << ": "
                                                << result.messages.joinIntoString ("\n").toStdString());
        CHECK (result.failures == 0);
    }
}
