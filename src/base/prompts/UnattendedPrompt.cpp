#include "base/prompts/UnattendedPrompt.h"

#include <juce_events/juce_events.h>

namespace orva
{

template <typename Answer, typename... Value>
static void answerLater (Answer answer, Value... value)
{
    juce::MessageManager::callAsync ([answer = std::move (answer), value...] { answer (value...); });
}

void UnattendedPrompt::showMessage (const juce::String& title, const Text& text, Icon, std::function<void()> closed)
{
    DBG (title << ": " << text.text);
    answerLater (whileAlive (std::move (closed)));
}

void UnattendedPrompt::askYesNo (const juce::String& title, const Text& text, std::function<void (bool)> answer)
{
    DBG (title << ": " << text.text);
    answerLater (whileAlive (std::move (answer)), false);
}

void UnattendedPrompt::askName (const juce::String&, const juce::String&, const juce::String&, std::function<void (std::optional<juce::String>)> answer)
{
    answerLater (whileAlive (std::move (answer)), std::optional<juce::String>());
}

void UnattendedPrompt::askFile (const FileQuestion&, std::function<void (juce::File)> answer)
{
    answerLater (whileAlive (std::move (answer)), juce::File());
}

} // namespace orva
