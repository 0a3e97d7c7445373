#pragma once

#include "base/prompts/UserPrompt.h"

namespace orva
{

/** For instances without a person in front: messages go to the debug log, and every question counts as cancelled. */
class UnattendedPrompt : public UserPrompt
{
public:
    void showMessage (const juce::String& title, const Text& text, Icon, std::function<void()> closed) override;
    void askYesNo (const juce::String& title, const Text& text, std::function<void (bool)> answer) override;
    void askName (const juce::String& title, const juce::String& message, const juce::String& suggestion,
                  std::function<void (std::optional<juce::String>)> answer) override;
    void askFile (const FileQuestion&, std::function<void (juce::File)> answer) override;

protected:
    /** Answers only while this lives, and with it the instance. Hosts remove plug-ins in the middle of a question. */
    template <typename... Value>
    std::function<void (Value...)> whileAlive (std::function<void (Value...)> answer) const
    {
        return [answer = std::move (answer), weak = std::weak_ptr<const bool> (life)] (Value... value)
        {
            if (answer != nullptr && ! weak.expired())
                answer (std::move (value)...);
        };
    }

private:
    const std::shared_ptr<const bool> life = std::make_shared<const bool> (true);
};

} // namespace orva
