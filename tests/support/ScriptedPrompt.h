#pragma once

#include "base/prompts/UserPrompt.h"

#include <deque>
#include <variant>
#include <vector>

namespace orva::test
{

/** Answers questions by script and keeps what was shown.

        ScriptedPrompt prompt;
        prompt.answers = { true, juce::String ("My Preset"), juce::File ("/tmp/x.wav") };

    Answers are used in their order and arrive as a message, like a person's (see `waitUntil`).
    A question without an answer, or with one of another kind, fails the test and counts as cancelled.
*/
class ScriptedPrompt : public UserPrompt
{
public:
    struct Cancel {};
    using Answer = std::variant<bool, juce::String, juce::File, Cancel>;

    struct Shown
    {
        juce::String title, text;
        Icon icon = Icon::none;
    };

    std::deque<Answer> answers;
    std::vector<Shown> shown;       /**< messages and questions, oldest first */

    void showMessage (const juce::String&, const Text&, Icon, std::function<void()>) override;
    void askYesNo (const juce::String&, const Text&, std::function<void (bool)>) override;
    void askName (const juce::String&, const juce::String&, const juce::String&, std::function<void (std::optional<juce::String>)>) override;
    void askFile (const FileQuestion&, std::function<void (juce::File)>) override;

private:
    template <typename Value>
    std::optional<Value> nextAnswer (const juce::String& title);
};

} // namespace orva::test
