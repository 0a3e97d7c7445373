#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** The text of one callback of a script. Any thread. */
class SnippetDocument
{
public:
    /** The names of the parameters are separated by single blanks. */
    explicit SnippetDocument (const juce::Identifier& callbackName, const juce::String& parameterNames = {});

    /** The script of this callback: its empty form when there is nothing in it worth running. */
    juce::String getText() const;
    void setText (const juce::String&);

    /** The same behind as many empty lines as stand before it in the script: so errors name the line of the script. */
    juce::String getTextInPlace() const;
    void setNumLinesBefore (int number)     { numLinesBefore = number; }

    /** Whether the callback has a body worth running. */
    bool isActive() const noexcept          { return active; }

    const juce::Identifier callbackName;
    const juce::StringArray parameterNames;

    /** The text of a callback that nobody has written yet. */
    const juce::String emptyText;

private:
    juce::SpinLock lock;
    juce::String text;
    std::atomic<bool> active { false };
    std::atomic<int> numLinesBefore { 0 };

    JUCE_DECLARE_NON_COPYABLE (SnippetDocument)
};

} // namespace orva
