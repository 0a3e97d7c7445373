#include "tests/support/ScriptedPrompt.h"

#include <doctest/doctest.h>
#include <juce_events/juce_events.h>

namespace orva::test
{

namespace
{
template <typename Function, typename... Values>
void answerLater (Function function, Values... values)
{
    if (function)
        juce::MessageManager::callAsync ([=] { function (values...); });
}
}

template <typename Value>
std::optional<Value> ScriptedPrompt::nextAnswer (const juce::String& title)
{
    if (answers.empty())
    {
        FAIL_CHECK ("no answer left for the question " << title.toStdString());
        return {};
    }

    const auto answer = answers.front();
    answers.pop_front();

    if (auto* value = std::get_if<Value> (&answer))
        return *value;

    if (! std::holds_alternative<Cancel> (answer))
        FAIL_CHECK ("an answer of another kind was scripted for the question " << title.toStdString());

    return {};
}

void ScriptedPrompt::showMessage (const juce::String& title, const Text& text, Icon icon, std::function<void()> closed)
{
    shown.push_back ({ title, text.text, icon });
    answerLater (std::move (closed));
}

void ScriptedPrompt::askYesNo (const juce::String& title, const Text& text, std::function<void (bool)> answer)
{
    shown.push_back ({ title, text.text, Icon::question });
    answerLater (std::move (answer), nextAnswer<bool> (title).value_or (false));
}

void ScriptedPrompt::askName (const juce::String& title, const juce::String& message, const juce::String&,
                              std::function<void (std::optional<juce::String>)> answer)
{
    shown.push_back ({ title, message, Icon::question });
    answerLater (std::move (answer), nextAnswer<juce::String> (title));
}

void ScriptedPrompt::askFile (const FileQuestion& question, std::function<void (juce::File)> answer)
{
    shown.push_back ({ question.title, question.patterns, Icon::question });
    answerLater (std::move (answer), nextAnswer<juce::File> (question.title).value_or (juce::File()));
}

} // namespace orva::test
