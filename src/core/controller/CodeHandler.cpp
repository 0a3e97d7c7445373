#include "core/controller/CodeHandler.h"

#include <juce_gui_extra/juce_gui_extra.h>
#include "core/tree/Processor.h"

namespace orva
{

static constexpr int maxLines = 4000;

CodeHandler::CodeHandler() : consoleDocument (std::make_unique<juce::CodeDocument>()) {}

CodeHandler::~CodeHandler()
{
    handleAsyncUpdate();    // whoever reads the log gets all
}

void CodeHandler::writeToConsole (const juce::String& text, int warningLevel, const Processor* source)
{
    // Nobody reads the oldest lines when a loop without end prints millions of them. Any thread may take them out.
    if (ConsoleMessage oldest; ++numWaiting > maxLines && messages.pop (oldest))
        --numWaiting;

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

    juce::String lines, errors;
    int numTaken = 0;

    messages.callForEveryElement ([&] (const ConsoleMessage& m)
    {
        const auto line = (m.source.isNotEmpty() ? m.source + ":" : juce::String()) + (m.warningLevel == Error ? "! " : " ") + m.text + "\n";
        lines << line;

        if (m.warningLevel == Error)
            errors << line;

        --numWaiting;
        return ++numTaken < maxLines ? QueueDrain::Continue : QueueDrain::Stop;
    });

    if (! messages.isEmpty())
        triggerAsyncUpdate();

    if (errors.isNotEmpty())
        juce::Logger::writeToLog (errors.trimEnd());

    consoleDocument->insertText (consoleDocument->getNumCharacters(), lines);

    if (const auto surplus = consoleDocument->getNumLines() - maxLines; surplus > 0)
        consoleDocument->deleteSection (0, juce::CodeDocument::Position (*consoleDocument, surplus, 0).getPosition());

    consoleDocument->clearUndoHistory();
}

} // namespace orva
