#pragma once

#include <vector>
#include "scripting/objects/ScriptDownloadObject.h"

namespace orva::ScriptingApi
{

/** Carries out the downloads of a script on a thread of its own: one at a time, in the order of the list. */
class DownloadQueue : private juce::Thread
{
public:
    using Download = ScriptingObjects::ScriptDownloadObject;

    DownloadQueue() : juce::Thread ("Downloads") {}

    /** Ends a transfer at once. Its part of the file stays for the next download. */
    ~DownloadQueue() override;

    void start()                                        { startThread(); }

    /** Returns the download for that address and file, which may be an older one that begins anew if it has ended. */
    Download::Ptr add (ProcessorWithScriptingContent*, const juce::URL&, const juce::File& target, const juce::var& callback);

    /** Also those that have ended. */
    std::vector<Download::Ptr> getDownloads() const;

private:
    void run() override;
    bool finishStops();

    juce::CriticalSection lock;
    std::vector<Download::Ptr> downloads;
};

} // namespace orva::ScriptingApi
