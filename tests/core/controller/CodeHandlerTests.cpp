#include "core/controller/CodeHandler.h"

#include <doctest/doctest.h>
#include <juce_gui_extra/juce_gui_extra.h>

TEST_CASE ("Console: millions of lines don't hold the message thread up, and the last ones are shown")
{
    constexpr int numLines = 1000000;
    orva::CodeHandler console;

    for (int i = 1; i <= numLines; ++i)
        console.writeToConsole (juce::String (i), orva::CodeHandler::Message, nullptr);

    const auto start = juce::Time::getMillisecondCounter();
    console.showWaitingMessages();
    CHECK (juce::Time::getMillisecondCounter() - start < 1000);
    CHECK (console.getConsoleDocument().getAllContent().endsWith (" " + juce::String (numLines) + "\n"));
}
