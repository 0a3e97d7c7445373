#pragma once

#include "base/network/HttpClient.h"
#include "markdown/database/MarkdownDatabaseHolder.h"

namespace orva
{

/** Brings the cache files of a documentation up to date with its server. Each file is replaced only by a whole one that can be read.

    Runs on a thread of its own; any thread can stop it at once. */
class DocServerUpdate
{
public:
    /** Bits */
    enum UpdateResult
    {
        ImageUpdated = 1,
        ContentUpdated = 2,
        ServerAnswered = 4,
        Failed = 8,
        Aborted = 16
    };

    explicit DocServerUpdate (MarkdownDatabaseHolder&);

    /** Gets a line for each step; optional. */
    std::function<void (const juce::String&)> showStatus;

    /** Of the present download, from 0 to 1; optional. */
    std::atomic<double>* progress = nullptr;

    /** Asks the server, and returns bits of UpdateResult. The holder's listeners hear how it ended. */
    int run();

    /** The same if the machine is online, else 0. The holder's listeners also hear that it began. */
    int runIfOnline();

    void stop() noexcept        { client.stop(); }

    /** The result as a text for the user; empty for 0. */
    static juce::String getMessage (int updateResult);

private:
    /** Fetches the files that the server has in another version. */
    int updateFiles (juce::DynamicObject& serverHashes);
    int download (const char* name, int updatedBit);

    bool fetch (const juce::String& path, const std::function<bool (const void*, size_t)>& receive);
    juce::File getLocalFile (const char* name) const        { return holder.getCacheDirectory().getChildFile (name); }
    int finish (int updateResult);
    void status (const juce::String&) const;
    bool isStopped() const      { return client.isStopped() || juce::Thread::currentThreadShouldExit(); }

    MarkdownDatabaseHolder& holder;
    HttpClient client;

    JUCE_DECLARE_NON_COPYABLE (DocServerUpdate)
};

} // namespace orva
