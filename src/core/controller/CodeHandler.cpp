#include "core/controller/CodeHandler.h"

#include <juce_gui_extra/juce_gui_extra.h>
#include "core/tree/Processor.h"

namespace orva
{

static constexpr int maxLines = 4000;

CodeHandler::CodeHandler() : consoleDocument (std::make_unique<juce::CodeDocument>()) {}

CodeHandler::~CodeHandler() = default;

void CodeHandler::writeToConsole (const juce::String& text, int warningLevel, const Processor* source)
{
    messages.push ({ warningLevel, source != nullptr ? source->getId() : juce::String(), text });
    triggerAsyncUpdate();
}

void CodeHandler::clearConsole()
{
    consoleDocument->replaceAllContent ({});
}

void CodeHandler::handleAsyncUpdate()
{
    if (clearRequested.exchange (false))
        clearConsole();

    juce::String lines;

    messages.callForEveryElement ([&] (const ConsoleMessage& m)
    {
        if (m.source.isNotEmpty())
            lines << m.source << ":";

        lines << (m.warningLevel == Error ? "! " : " ") << m.text << "\n";
        return QueueDrain::Continue;
    });

    consoleDocument->insertText (consoleDocument->getNumCharacters(), lines);

    if (const auto surplus = consoleDocument->getNumLines() - maxLines; surplus > 0)
        consoleDocument->deleteSection (0, juce::CodeDocument::Position (*consoleDocument, surplus, 0).getPosition());

    consoleDocument->clearUndoHistory();
}

} // namespace orva
