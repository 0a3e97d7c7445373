#pragma once

#include "base/prompts/UserPrompt.h"

namespace orva
{

/** Asks for the name of something new, such as "Tab". The message may be empty. Answers an empty text when the user
    cancels. */
void askForUniqueName (UserPrompt&, const juce::String& typeName, const juce::String& message, std::function<void (juce::String)> answer);

} // namespace orva
