#include "scripting/processors/SnippetDocument.h"

namespace orva
{

static juce::String withoutSpace (const juce::String& text)
{
    return text.removeCharacters (" \t\r\n");
}

static juce::String makeEmptyText (const juce::Identifier& callbackName, const juce::StringArray& parameterNames)
{
    if (callbackName.toString() == "onInit")
        return " ";

    return "function " + callbackName + "(" + parameterNames.joinIntoString (", ") + ")\n{\n\t\n}\n ";
}

SnippetDocument::SnippetDocument (const juce::Identifier& name, const juce::String& parameters)
    : callbackName (name),
      parameterNames (juce::StringArray::fromTokens (parameters, " ", {})),
      emptyText (makeEmptyText (name, parameterNames)),
      text (emptyText)
{
}

juce::String SnippetDocument::getText() const
{
    const juce::SpinLock::ScopedLockType l (lock);
    return active ? text : emptyText;
}

juce::String SnippetDocument::getTextInPlace() const
{
    return juce::String::repeatedString ("\n", numLinesBefore) + getText();
}

void SnippetDocument::setText (const juce::String& newText)
{
    const auto code = withoutSpace (newText);
    auto stored = newText;       // the old one is released outside the lock

    const juce::SpinLock::ScopedLockType l (lock);
    active = code.isNotEmpty() && code != withoutSpace (emptyText);
    std::swap (text, stored);
}

} // namespace orva
