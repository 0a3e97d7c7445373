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
    setNewLineCharacters ("\n");
    replaceAllContent (emptyText);
    addListener (this);
}

SnippetDocument::~SnippetDocument()
{
    cancelPendingUpdate();
    removeListener (this);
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

void SnippetDocument::setText (const juce::String& newText, bool shouldClearUndoHistory, int firstLine)
{
    numLinesBefore = firstLine;
    store (newText);

    if (shouldClearUndoHistory)
        clearsUndoHistory = true;

    if (juce::MessageManager::existsAndIsLockedByCurrentThread())
        handleAsyncUpdate();
    else
        triggerAsyncUpdate();
}

void SnippetDocument::handleAsyncUpdate()
{
    const juce::ScopedValueSetter<bool> taking (isTakingText, true);
    replaceAllContent (getText());

    if (clearsUndoHistory.exchange (false))
        clearUndoHistory();
}

void SnippetDocument::noteDocumentChange()
{
    if (! isTakingText)
        store (getAllContent());
}

void SnippetDocument::store (const juce::String& newText)
{
    const auto code = withoutSpace (newText);
    auto stored = newText;

    const juce::SpinLock::ScopedLockType l (lock);
    active = code.isNotEmpty() && code != withoutSpace (emptyText);
    std::swap (text, stored);
}

} // namespace orva
