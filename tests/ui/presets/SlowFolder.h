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

    /** Of the thread that has made this. */
    int getNumAccesses() const noexcept     { return numAccesses; }

    /** Called by each access. */
    void visit (const char* path);

private:
    const std::string path;
    const juce::Thread::ThreadID thread = juce::Thread::getCurrentThreadId();
    int numAccesses = 0;
};

} // namespace orva::test
