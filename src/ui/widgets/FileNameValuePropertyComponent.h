#pragma once

#include "ui/lookandfeel/AlertWindowLookAndFeel.h"

namespace orva
{

class UserPrompt;

/** A row of a property panel that edits the path of a folder: typed, or chosen in the system's window. */
class FileNameValuePropertyComponent : public juce::PropertyComponent
{
public:
    /** @param start    where the window opens; may be an invalid file
        @param prompt   must outlive the row: the instance's, see MainController::getUserPrompt */
    FileNameValuePropertyComponent (const juce::String& name, const juce::File& start, const juce::Value& valueToControl, UserPrompt& prompt);

    void refresh() override;

private:
    class MyFunkyFilenameComponent : public juce::Component
    {
    public:
        explicit MyFunkyFilenameComponent (FileNameValuePropertyComponent&);
        ~MyFunkyFilenameComponent() override;

        void resized() override;

        juce::TextEditor editor;

    private:
        void updateValueFromText();
        void browse();

        FileNameValuePropertyComponent& parent;
        AlertWindowLookAndFeel buttonLook;
        juce::TextButton browseButton { "Browse" };
    };

    juce::File start;
    juce::Value value;
    UserPrompt& prompt;
    MyFunkyFilenameComponent component { *this };
};

} // namespace orva
