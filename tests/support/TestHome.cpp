#include "tests/support/TestHome.h"

#include <doctest/doctest.h>
#include <cstdlib>

namespace orva::test
{

namespace
{
juce::File currentHome;

/** Gives each test case, and each of its runs for a subcase, a new home. */
class HomeListener : public doctest::IReporter
{
public:
    explicit HomeListener (const doctest::ContextOptions&) {}

    void test_case_start (const doctest::TestCaseData&) override           { create(); }
    void test_case_reenter (const doctest::TestCaseData&) override         { remove(); create(); }
    void test_case_end (const doctest::CurrentTestCaseStats&) override     { remove(); }

    void report_query (const doctest::QueryData&) override {}
    void test_run_start() override {}
    void test_run_end (const doctest::TestRunStats&) override {}
    void test_case_exception (const doctest::TestCaseException&) override {}
    void subcase_start (const doctest::SubcaseSignature&) override {}
    void subcase_end() override {}
    void log_assert (const doctest::AssertData&) override {}
    void log_message (const doctest::MessageData&) override {}
    void test_case_skipped (const doctest::TestCaseData&) override {}

private:
    static void create()
    {
        char path[] = "/tmp/orva-test-XXXXXX";

        if (mkdtemp (path) == nullptr)
            std::abort();

        currentHome = juce::File (path);
        const auto temporary = currentHome.getChildFile (".tmp");
        temporary.createDirectory();

        setenv ("HOME", path, 1);
        unsetenv ("XDG_DATA_HOME");
        setenv ("TMPDIR", temporary.getFullPathName().toRawUTF8(), 1);
    }

    static void remove()
    {
        currentHome.deleteRecursively();
    }
};

REGISTER_LISTENER ("home", 1, HomeListener);
}

juce::File testHome()
{
    return currentHome;
}

juce::File testFile (const juce::String& pathBelowTests)
{
    return juce::File (ORVA_TESTS_FOLDER).getChildFile (pathBelowTests);
}

} // namespace orva::test
