#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** What a script has misused, such as a name that nothing has. The script goes on with a fallback, and the plug-in says nothing:
    it isn't its user who could mend it. Programs in which instruments are made listen. Then the call that led there tells the
    complaint with its place, and "Console.print" prints. */
class ScriptComplaint
{
public:
    /** For the whole program, before its first script runs. */
    static void listen() noexcept           { isHeard = true; }
    static bool isListening() noexcept      { return isHeard.load (std::memory_order_relaxed) && ! isAsking; }

    /** While somebody only asks whether there is such a thing, it is no mistake that there is none. */
    class Question
    {
    public:
        Question() noexcept : isFirst (isListening())
        {
            if (isFirst)
                isAsking = true;
        }

        ~Question() noexcept
        {
            if (isFirst)
                isAsking = false;
        }

    private:
        const bool isFirst;
    };

    /** Of the calling thread. */
    static void set (const juce::String& text)      { last = text; }
    static juce::String take()                      { return std::exchange (last, {}); }

private:
    static inline std::atomic<bool> isHeard { false };
    static inline thread_local juce::String last;
    static inline thread_local bool isAsking = false;
};

} // namespace orva
