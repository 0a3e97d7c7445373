#include "core/threads/SampleThreadPool.h"

#include "base/threads/RunGuarded.h"

namespace orva
{

SampleThreadPool::Job::Job (const juce::String& jobName) : name (jobName)
{
}

SampleThreadPool::Job::~Job()
{
    jassert (! isRunning());   // the subclass calls retire in its destructor
    retire();
}

bool SampleThreadPool::Job::isRunning() const noexcept
{
    const auto* owner = pool.load();
    return owner != nullptr && owner->currentJob == this;
}

void SampleThreadPool::Job::retire()
{
    auto* owner = pool.load();

    if (owner == nullptr)
        return;

    {
        const juce::SpinLock::ScopedLockType lock (owner->lifetimeLock);
        masterReference.clear();
    }

    requestStop();

    // A job may end its own life on the pool's thread.
    while (isRunning() && juce::Thread::getCurrentThreadId() != owner->getThreadId())
        juce::Thread::sleep (1);
}

//==============================================================================
SampleThreadPool::SampleThreadPool() : juce::Thread ("Sample Loading Thread")
{
    startThread (Priority::highest);
}

SampleThreadPool::~SampleThreadPool()
{
    // Killing a thread would leave its locks taken for ever, so a job that doesn't listen is waited for.
    stop (-1);
}

void SampleThreadPool::beginBlock (double seconds) noexcept
{
    constexpr auto longestLead = 2.0, loss = 0.5;       // within seconds it is forgotten when the host plays again
    const auto now = getTime();
    const auto passed = now - std::exchange (timeOfLastBlock, now);

    lead = juce::jlimit (0.0, longestLead, lead - (1.0 + loss) * passed);
    timeOfSound = now + lead;
    lead += seconds;
}

void SampleThreadPool::requestStop()
{
    signalThreadShouldExit();

    {
        const juce::SpinLock::ScopedLockType lock (lifetimeLock);

        if (auto* job = currentJob.load())
            job->requestStop();
    }

    wakeUp.wake();
}

bool SampleThreadPool::stop (int timeoutMilliseconds)
{
    requestStop();
    return waitForThreadToExit (timeoutMilliseconds);
}

bool SampleThreadPool::addJob (Job* job, bool canWait)
{
    job->stopRequested = false;
    job->pool = this;
    job->queued = true;

    if (! jobQueue.push (job))
    {
        job->queued = false;
        return false;
    }

    // Of many jobs that come at once, one wakes the thread.
    if (asleep.exchange (false) || ! canWait)
        wakeUp.wake();

    return true;
}

//==============================================================================
void SampleThreadPool::run()
{
    constexpr auto napMilliseconds = 4, numNaps = 25;

    for (int numIdleRounds = 0; ! threadShouldExit(); ++numIdleRounds)
    {
        for (WeakReference<Job> next; jobQueue.pop (next); numIdleRounds = 0)
            runJob (next);

        if (numIdleRounds < numNaps)
            wakeUp.wait (napMilliseconds);
        else
            sleepUntilJobComes();
    }
}

void SampleThreadPool::sleepUntilJobComes()
{
    asleep = true;

    // A thread that adds a job now sees this one asleep and wakes it, or the job is seen here.
    if (jobQueue.getNumWaiting() == 0 && ! threadShouldExit())
        wakeUp.wait (500);

    asleep = false;
}

void SampleThreadPool::runJob (const WeakReference<Job>& reference)
{
    auto* job = beginRun (reference);

    if (job == nullptr)
        return;

    auto status = Job::Status::finished;

    // A voice without memory for its samples ends, as with a slow disk.
    runGuarded ([&] { status = job->runJob(); });
    endRun (reference, status);
}

SampleThreadPool::Job* SampleThreadPool::beginRun (const WeakReference<Job>& reference)
{
    const juce::SpinLock::ScopedLockType lock (lifetimeLock);
    currentJob = threadShouldExit() ? nullptr : reference.get();   // requestStop doesn't know a job that starts after it
    return currentJob;
}

void SampleThreadPool::endRun (const WeakReference<Job>& reference, Job::Status status)
{
    const juce::SpinLock::ScopedLockType lock (lifetimeLock);

    if (auto* job = reference.get())
    {
        job->queued = status == Job::Status::runAgain && jobQueue.push (reference);
    }

    currentJob = nullptr;
}

} // namespace orva
