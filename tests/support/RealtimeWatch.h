#pragma once

#include <string>

namespace orva::test
{

/** Counts what an audio thread must never do: while it exists, every allocation, release of memory, blocking lock and
    throw of the thread that made it. The program's own malloc, pthread_mutex_lock and __cxa_throw report to it, so it
    sees plug-ins and system libraries too. Under the sanitizers it sees no locks. Watches may be nested. */
class RealtimeWatch
{
public:
    RealtimeWatch() noexcept;
    ~RealtimeWatch() noexcept;

    RealtimeWatch (const RealtimeWatch&) = delete;
    RealtimeWatch& operator= (const RealtimeWatch&) = delete;

    int numViolations() const noexcept      { return count; }

    /** Tells what happened first and where, with source lines. Slow, and allocates: ask after the watched stretch. */
    std::string describeFirst() const;

    /** Ends the watch early. */
    void stop() noexcept;

    /** For the hooks only. */
    static void report (const char* what) noexcept;

private:
    static constexpr int maxFrames = 24;

    RealtimeWatch* outer = nullptr;
    bool running = true;
    int count = 0, numFrames = 0;
    const char* firstKind = "";
    void* frames[maxFrames] {};
};

} // namespace orva::test
