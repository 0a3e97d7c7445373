#include "base/prompts/UserPrompt.h"

namespace orva
{

void UserPrompt::askFileToSave (const juce::String& title, const juce::File& start, const juce::String& ending, std::function<void (juce::File)> answer)
{
    askFile ({ FileQuestion::Purpose::save, title, start, "*" + ending }, [=, this] (const juce::File& chosen)
    {
        if (chosen == juce::File())
            return;

        const auto file = chosen.hasFileExtension (ending) ? chosen : chosen.getSiblingFile (chosen.getFileName() + ending);

        if (file == chosen || ! file.exists())
            return answer (file);

        // The person was only asked about the other name.
        askYesNo (title, "Replace the file " + file.getFileName() + "?", [=] (bool mayReplace)
        {
            if (mayReplace)
                answer (file);
        });
    });
}

} // namespace orva
