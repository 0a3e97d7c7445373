#pragma once

#include "base/prompts/UnattendedPrompt.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

class MainController;

/** Tells and asks the user in windows. None of them keeps the host waiting. Without a display nobody is asked. */
class WindowPrompt : public UnattendedPrompt
{
public:
    explicit WindowPrompt (MainController& mc) : controller (mc) {}

    /** Closes what is open. */
    ~WindowPrompt() override;

    void showMessage (const juce::String& title, const Text& text, Icon, std::function<void()> closed) override;
    void askYesNo (const juce::String& title, const Text& text, std::function<void (bool)> answer) override;
    void askName (const juce::String& title, const juce::String& message, const juce::String& suggestion,
                  std::function<void (std::optional<juce::String>)> answer) override;
    void askFile (const FileQuestion&, std::function<void (juce::File)> answer) override;

private:
    struct Button
    {
        const char* text;
        int result;
    };

    class Window;

    /** The callback gets the result of the button, or 0. */
    void open (std::unique_ptr<Window>, std::initializer_list<Button>, std::function<void (int)>);

    void cancelFileQuestion();

    MainController& controller;
    std::vector<juce::Component::SafePointer<juce::AlertWindow>> windows;

    std::unique_ptr<juce::FileChooser> fileChooser;    // one at a time
    std::function<void (juce::File)> fileAnswer;
};

} // namespace orva
