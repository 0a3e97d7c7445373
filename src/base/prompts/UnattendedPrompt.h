#pragma once

#include "base/prompts/UserPrompt.h"

namespace orva
{

/** For instances without a person in front: messages go to the debug log, and every question counts as cancelled. */
class UnattendedPrompt : public UserPrompt
{
public:
    void showMessage (const juce::String& title, const juce::String& markdown, Icon, std::function<void()> closed) override;
    void askYesNo (const juce::String& title, const juce::String& markdown, std::function<void (bool)> answer) override;
    void askName (const juce::String& title, const juce::String& message, const juce::String& suggestion,
                  std::function<void (std::optional<juce::String>)> answer) override;
    void askFile (const FileQuestion&, std::function<void (juce::File)> answer) override;
};

} // namespace orva
