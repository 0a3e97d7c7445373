#pragma once

#include <memory>
#include <juce_gui_basics/juce_gui_basics.h>
#include "base/notices/LockfreeAsyncUpdater.h"
#include "base/notices/SafeChangeBroadcaster.h"
#include "base/threads/MultiProducerQueue.h"

namespace juce { class CodeDocument; }

namespace orva
{

class Processor;

/** The console of an instance: scripts and services write, and a console panel shows the document. Errors go to the log of the
    process as well, which is its standard error output. */
class CodeHandler : private LockfreeAsyncUpdater
{
public:
    enum WarningLevel
    {
        Message,
        Error
    };

    CodeHandler();
    ~CodeHandler() override;

    /** Any thread. Appears in the document within 30 ms. */
    void writeToConsole (const juce::String& text, int warningLevel, const Processor* source);

    /** Message thread. Holds the newest few thousand lines. */
    juce::CodeDocument& getConsoleDocument() noexcept    { return *consoleDocument; }
    void showWaitingMessages()                           { handleAsyncUpdate(); }
    void clearConsole();

    /** Any thread, the audio thread too: clears the document within 30 ms. */
    void requestClear() noexcept
    {
        clearRequested = true;
        triggerAsyncUpdate();
    }

    /** Tells code editors that the setting has changed. */
    SafeChangeBroadcaster codeFontSizeBroadcaster;

    /** The code editor that was used last, if it is still there. Message thread. */
    juce::WeakReference<juce::Component> lastActiveEditor;

private:
    struct ConsoleMessage
    {
        int warningLevel = Message;
        juce::String source, text;
    };

    void handleAsyncUpdate() override;

    MultiProducerQueue<ConsoleMessage> messages;
    std::atomic<int> numWaiting { 0 };
    std::atomic<bool> clearRequested { false };
    const std::unique_ptr<juce::CodeDocument> consoleDocument;
};

} // namespace orva
