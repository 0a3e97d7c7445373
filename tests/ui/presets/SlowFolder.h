#pragma once

#include <juce_core/juce_core.h>

namespace orva::test
{

/** Each access to files in the folder takes its time, as in a home on a busy server. One at a time. */
class SlowFolder
{
public:
    explicit SlowFolder (const juce::File& folder);
    ~SlowFolder();

    std::atomic<int> milliseconds { 0 };

    /** The disk stops answering after so many more accesses, which may read from an open file, too. */
    void stopAfter (int numAccesses);
    void answer();

    /** The folder is quick while it lives. */
    struct Pause
    {
        explicit Pause (SlowFolder& f) : folder (f) {}
        ~Pause()                                { folder.milliseconds = milliseconds; }

        SlowFolder& folder;
        const int milliseconds = folder.milliseconds.exchange (0);
    };

    /** The questions to the disk since the last call, such as "rename Bass.preset", of the thread that has made this object. */
    juce::StringArray takeAccesses()            { return std::exchange (accesses, {}); }

    /** Called by each access. */
    void visit (const char* function, const char* path);

private:
    const std::string path;
    const juce::Thread::ThreadID thread = juce::Thread::getCurrentThreadId();
    juce::StringArray accesses;
};

} // namespace orva::test
