#include "ui/dialogs/UniqueNamePrompt.h"

namespace orva
{

void askForUniqueName (UserPrompt& prompt, const juce::String& typeName, const juce::String& message, std::function<void (juce::String)> answer)
{
    const auto title = (message.isNotEmpty() ? "Enter " : "Enter name for ") + typeName;
    const auto text = message.isNotEmpty() ? message : "Enter the unique Name for the " + typeName + ".\nCamelCase is recommended.";

    prompt.askName (title, text, typeName, [answer = std::move (answer)] (std::optional<juce::String> name)
    {
        answer (name.value_or (juce::String()));
    });
}

} // namespace orva
