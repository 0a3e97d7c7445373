#include "base/notices/GroupedTimer.h"

#include <map>

namespace orva
{

/** The timers of one interval. */
class GroupedTimer::Group : private juce::Timer
{
public:
    void add (GroupedTimer* timer, int milliseconds)
    {
        const juce::ScopedLock sl (lock);
        members.push_back (timer);

        if (! isTimerRunning())
            startTimer (milliseconds);
    }

    void remove (GroupedTimer* timer)
    {
        const juce::ScopedLock sl (lock);
        std::replace (members.begin(), members.end(), timer, static_cast<GroupedTimer*> (nullptr));
        removeGaps();
    }

private:
    /** Callbacks may start and stop timers. One that is started by them begins with the next round. */
    void timerCallback() override
    {
        ++numRounds;    // a callback may run messages, and so another round

        for (size_t i = 0, size = getSize(); i < size; ++i)
            if (auto* timer = getMember (i))
                timer->timerCallback();

        --numRounds;
        const juce::ScopedLock sl (lock);
        removeGaps();
    }

    void removeGaps()
    {
        if (numRounds > 0)
            return;

        std::erase (members, nullptr);

        if (members.empty())
            stopTimer();
    }

    size_t getSize() const
    {
        const juce::ScopedLock sl (lock);
        return members.size();
    }

    GroupedTimer* getMember (size_t index) const
    {
        const juce::ScopedLock sl (lock);
        return members[index];
    }

    juce::CriticalSection lock;
    std::vector<GroupedTimer*> members;     // null where one was stopped during a round
    std::atomic<int> numRounds { 0 };
};

class GroupedTimer::Groups
{
public:
    /** They go with the last timer. */
    static std::shared_ptr<Groups> get()
    {
        static juce::CriticalSection creation;
        static std::weak_ptr<Groups> shared;
        const juce::ScopedLock sl (creation);
        auto groups = shared.lock();

        if (groups == nullptr)
            shared = groups = std::make_shared<Groups>();

        return groups;
    }

    Group& get (int milliseconds)
    {
        const juce::ScopedLock sl (lock);
        return groups[milliseconds];
    }

private:
    juce::CriticalSection lock;
    std::map<int, Group> groups;
};

//==============================================================================
GroupedTimer::GroupedTimer() : groups (Groups::get()) {}
GroupedTimer::~GroupedTimer()       { stopTimer(); }

void GroupedTimer::startTimer (int milliseconds)
{
    if (interval == milliseconds)
        return;

    stopTimer();
    interval = juce::jmax (1, milliseconds);
    groups->get (interval).add (this, interval);
}

void GroupedTimer::stopTimer()
{
    if (const auto previous = interval.exchange (0); previous > 0)
        groups->get (previous).remove (this);
}

} // namespace orva
