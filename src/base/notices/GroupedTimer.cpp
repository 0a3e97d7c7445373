#include "base/notices/GroupedTimer.h"

#include <map>
#include <sys/timerfd.h>
#include <unistd.h>

namespace orva
{

/** All timers of the process, by interval. The message loop watches a file that becomes readable when the next round is due:
    juce::Timer has a thread for this, which wakes several times for each round.

    A host's message loop may only be changed on its own thread, so the file joins it with the first timer of the process,
    when no editor has connected the two yet. */
class GroupedTimer::Clock
{
public:
    /** The clock of all timers, which goes with the last of them. */
    static std::shared_ptr<Clock> get()
    {
        static juce::CriticalSection creation;
        static std::weak_ptr<Clock> shared;
        const juce::ScopedLock sl (creation);
        auto clock = shared.lock();

        if (clock == nullptr)
        {
            shared = clock = std::make_shared<Clock>();

            juce::LinuxEventLoop::registerFdCallback (clock->file, [weak = std::weak_ptr (clock)] (int)
            {
                if (const auto living = weak.lock())
                    living->runRounds();
            });
        }

        return clock;
    }

    ~Clock()
    {
        juce::LinuxEventLoop::unregisterFdCallback (file);
        close (file);
    }

    /** 0 stops the timer. Several threads may start and stop one. */
    void setInterval (GroupedTimer& timer, int interval)
    {
        const juce::ScopedLock sl (lock);

        if (const auto previous = timer.interval.exchange (interval); previous > 0)
        {
            auto& group = groups[previous];
            group.members[timer.place] = nullptr;
            ++group.numGaps;
            group.removeGaps();
        }

        if (interval == 0)
            return;

        auto& group = groups[interval];

        if (group.members.empty())
            group.nextRound = getNextRound (interval);

        timer.place = group.members.size();
        group.members.push_back (&timer);
        wakeForNextRound();
    }

private:
    using Milliseconds = std::chrono::milliseconds;

    struct Group
    {
        /** Only once there are many: thousands may stop one after the other. */
        void removeGaps()
        {
            if (numRounds > 0 || 2 * numGaps < members.size())
                return;

            std::erase (members, nullptr);
            numGaps = 0;

            for (size_t i = 0; i < members.size(); ++i)
                members[i]->place = i;
        }

        std::vector<GroupedTimer*> members;     // null where one was stopped
        size_t numGaps = 0;
        int numRounds = 0;                      // a callback may run messages, and so another round
        Milliseconds nextRound {};
    };

    static Milliseconds getTime()
    {
        return std::chrono::duration_cast<Milliseconds> (std::chrono::steady_clock::now().time_since_epoch());
    }

    /** Rounds lie on multiples of their interval: those of 30 and of 300 ms meet, and wake the process once. */
    static Milliseconds getNextRound (int interval)
    {
        return Milliseconds ((getTime().count() / interval + 1) * interval);
    }

    void wakeForNextRound()
    {
        itimerspec due {};      // stays zero, which means never, without timers

        if (const auto next = findNextRound(); next.count() > 0)
            due.it_value = { next.count() / 1000, next.count() % 1000 * 1000000 };

        timerfd_settime (file, TFD_TIMER_ABSTIME, &due, nullptr);
    }

    Milliseconds findNextRound() const
    {
        Milliseconds next {};

        for (const auto& [interval, group] : groups)
            if (! group.members.empty() && (next.count() == 0 || group.nextRound < next))
                next = group.nextRound;

        return next;
    }

    void runRounds()
    {
        std::uint64_t numExpirations = 0;

        if (read (file, &numExpirations, sizeof (numExpirations)) < 0)
            return;     // somebody has set it anew meanwhile

        const juce::ScopedLock sl (lock);
        const auto now = getTime();
        std::vector<Group*> dueGroups;

        for (auto& [interval, group] : groups)
        {
            if (! group.members.empty() && group.nextRound <= now)
            {
                group.nextRound = getNextRound (interval);
                dueGroups.push_back (&group);
            }
        }

        wakeForNextRound();

        for (auto* group : dueGroups)
            runRound (*group);
    }

    /** Callbacks may start and stop timers. One that is started by them begins with the next round. */
    void runRound (Group& group)
    {
        ++group.numRounds;

        for (size_t i = 0, size = group.members.size(); i < size; ++i)
        {
            if (auto* timer = group.members[i])
            {
                const juce::ScopedUnlock unlocked (lock);
                timer->timerCallback();
            }
        }

        --group.numRounds;
        group.removeGaps();
    }

    const int file = timerfd_create (CLOCK_MONOTONIC, TFD_NONBLOCK | TFD_CLOEXEC);
    juce::CriticalSection lock;
    std::map<int, Group> groups;
};

//==============================================================================
GroupedTimer::GroupedTimer() : clock (Clock::get()) {}
GroupedTimer::~GroupedTimer()       { stopTimer(); }

void GroupedTimer::startTimer (int milliseconds)
{
    if (interval != milliseconds)
        clock->setInterval (*this, juce::jmax (1, milliseconds));
}

void GroupedTimer::stopTimer()
{
    if (interval > 0)
        clock->setInterval (*this, 0);
}

} // namespace orva
