#pragma once

#include <juce_core/juce_core.h>
#include <functional>
#include <optional>

namespace orva
{

/** Everything that the system tells or asks a person, so that it runs the same with windows, without a display and in
    tests.

    Call it on the message thread. No call waits: each returns at once, and its answer function is called later on the
    message thread, exactly once, also when the person closes the window. An answer function may be empty.
    Guard what it captures: its object may be gone by then. The instance is not: when it goes, nothing is answered any more.
*/
class UserPrompt
{
public:
    virtual ~UserPrompt() = default;

    enum class Icon { information, warning, question, error, none };

    struct FileQuestion
    {
        enum class Purpose { open, save, folder };

        Purpose purpose = Purpose::open;
        juce::String title;
        juce::File start;           /**< a folder, or a suggested file */
        juce::String patterns;      /**< such as "*.wav;*.aif"; empty allows every file */
    };

    /** A message's text is shown as it is, since it may name files of others. Only what the script of an instrument asks is Markdown. */
    struct Text
    {
        Text (const juce::String& t) : text (t) {}
        Text (const char* t) : text (t) {}

        static Text markdown (const juce::String& t)
        {
            Text result (t);
            result.isMarkdown = true;
            return result;
        }

        juce::String text;
        bool isMarkdown = false;
    };

    virtual void showMessage (const juce::String& title, const Text& text, Icon icon, std::function<void()> closed = {}) = 0;

    /** Answers false when the person closes the window without a choice. */
    virtual void askYesNo (const juce::String& title, const Text& text, std::function<void (bool)> answer) = 0;

    /** Answers nothing when the person cancels. The name may be empty and is not checked. */
    virtual void askName (const juce::String& title, const juce::String& message, const juce::String& suggestion,
                          std::function<void (std::optional<juce::String>)> answer) = 0;

    /** Answers an invalid file (`juce::File()`) when the person cancels. */
    virtual void askFile (const FileQuestion& question, std::function<void (juce::File)> answer) = 0;

    /** Where to save a file that ends in something like ".js", which nobody has to type. Answers nothing when the person cancels. */
    void askFileToSave (const juce::String& title, const juce::File& start, const juce::String& ending, std::function<void (juce::File)> answer);
};

} // namespace orva
