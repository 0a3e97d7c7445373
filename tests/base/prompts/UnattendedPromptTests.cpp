#include <doctest/doctest.h>

#include "base/prompts/UnattendedPrompt.h"
#include "tests/support/Messages.h"

using namespace orva;

TEST_CASE ("Nothing is answered any more once the instance is gone")
{
    auto prompt = std::make_unique<UnattendedPrompt>();
    int numAnswers = 0;

    const auto ask = [&]
    {
        prompt->showMessage ("Title", "Text", UserPrompt::Icon::none, [&] { ++numAnswers; });
        prompt->askYesNo ("Title", "Text", [&] (bool) { ++numAnswers; });
        prompt->askFile ({}, [&] (const juce::File&) { ++numAnswers; });
    };

    ask();
    CHECK (test::waitUntil ([&] { return numAnswers == 3; }));

    ask();
    prompt.reset();
    test::pumpMessages (20);
    CHECK (numAnswers == 3);
}
