#include "tests/support/Messages.h"
#include "tests/support/RealtimeWatch.h"
#include "tests/support/ScriptedPrompt.h"
#include "tests/support/TestHome.h"
#include "tests/support/player/Sanitizers.h"

#include <doctest/doctest.h>
#include <juce_events/juce_events.h>
#include <memory>
#include <mutex>

using namespace orva::test;

TEST_CASE ("a realtime watch sees what the audio thread must not do")
{
    struct Case { const char* what; std::function<void()> action; bool seenUnderSanitizer = true; };

    auto kept = std::make_unique<int>();
    std::mutex mutex;

    const Case cases[] = {
        { "allocates", [&] { kept.reset (new int); } },
        { "frees memory", [&] { kept.reset(); } },
        { "throws", [] { try { throw 1; } catch (int) {} } },
        { "takes a blocking lock", [&] { std::lock_guard lock (mutex); }, false },
    };

    for (auto& c : cases)
    {
        RealtimeWatch watch;
        c.action();
        watch.stop();

        if (ORVA_UNDER_SANITIZER && ! c.seenUnderSanitizer)
            continue;

        INFO (std::string (c.what));
        CHECK (watch.numViolations() > 0);
    }

    RealtimeWatch watch;
    kept.reset (new int);
    watch.stop();
    CHECK (watch.describeFirst().find ("allocates in") == 0);
    CHECK (watch.describeFirst().find ("SupportTests.cpp") != std::string::npos);

    RealtimeWatch quiet;
    std::unique_lock lock (mutex, std::try_to_lock);
    quiet.stop();
    CHECK (quiet.numViolations() == 0);
}

TEST_CASE ("each test has a home of its own")
{
    const auto settings = juce::File::getSpecialLocation (juce::File::userApplicationDataDirectory).getChildFile ("Quenvick");
    CHECK (settings.isAChildOf (testHome()));
    CHECK (! settings.exists());
    CHECK (settings.createDirectory());     // the other run of this test must not find it

    SUBCASE ("first") {}
    SUBCASE ("second") {}
}

TEST_CASE ("a scripted prompt answers as a message")
{
    ScriptedPrompt prompt;
    prompt.answers = { true, ScriptedPrompt::Cancel() };

    std::optional<bool> yes, cancelled;
    prompt.askYesNo ("Delete", "Really?", [&] (bool answer) { yes = answer; });
    prompt.askName ("Name", "", "", [&] (auto answer) { cancelled = ! answer; });
    CHECK (! yes);

    REQUIRE (waitUntil ([&] { return yes && cancelled; }));
    CHECK (*yes);
    CHECK (*cancelled);
    CHECK (prompt.shown[0].title == "Delete");
}
