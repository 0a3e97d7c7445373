#include "base/notices/DelayedFunctionCaller.h"
#include "base/notices/FileChanges.h"
#include "base/notices/LockFreeUpdater.h"
#include "base/notices/LockfreeAsyncUpdater.h"
#include "base/system/DiskFile.h"
#include "tests/support/Messages.h"
#include "tests/support/RealtimeGuard.h"

#include <doctest/doctest.h>
#include <thread>

using namespace orva;
using test::pumpMessages;
using test::waitUntil;

namespace
{
struct Counter : SafeChangeListener
{
    void changeListenerCallback (SafeChangeBroadcaster* b) override
    {
        ++numCalls;

        if (reaction)
            reaction (b);
    }

    int numCalls = 0;
    std::function<void (SafeChangeBroadcaster*)> reaction;
};

struct Ticks : PooledUIUpdater::SimpleTimer
{
    using SimpleTimer::SimpleTimer;
    void timerCallback() override { ++numCalls; }
    int numCalls = 0;
};
} // namespace

TEST_CASE ("pooled notices of many threads reach each listener once a tick")
{
    PooledUIUpdater updater;
    updater.suspendTimer (true); // ticks are called by hand

    constexpr int numBroadcasters = 50, numThreads = 4;
    std::vector<std::unique_ptr<SafeChangeBroadcaster>> broadcasters;
    Counter first, second;

    for (int i = 0; i < numBroadcasters; ++i)
    {
        auto& b = *broadcasters.emplace_back (std::make_unique<SafeChangeBroadcaster>());
        b.enablePooledUpdate (&updater);
        b.addChangeListener (&first);
        b.addChangeListener (&first);
        b.addChangeListener (&second);
    }

    std::atomic<int> numFailures { 0 };

    auto sendFromManyThreads = [&]
    {
        std::vector<std::thread> threads;

        for (int t = 0; t < numThreads; ++t)
            threads.emplace_back ([&]
            {
                test::RealtimeWatch watch;

                for (int repeat = 0; repeat < 100; ++repeat)
                    for (auto& b : broadcasters)
                        b->sendPooledChangeMessage();

                watch.stop();
                numFailures += watch.numViolations();
            });

        return threads;
    };

    for (auto& t : sendFromManyThreads())
        t.join();

    updater.timerCallback();
    CHECK (first.numCalls == numBroadcasters);
    CHECK (second.numCalls == numBroadcasters);

    // While ticks run too, the last message is never lost.
    auto threads = sendFromManyThreads();

    for (int i = 0; i < 100; ++i)
        updater.timerCallback();

    for (auto& t : threads)
        t.join();

    updater.timerCallback();
    const auto numBefore = first.numCalls;
    broadcasters[0]->sendPooledChangeMessage();
    updater.timerCallback();
    CHECK (first.numCalls == numBefore + 1);
    CHECK (first.numCalls == second.numCalls);
    CHECK (numFailures == 0);
}

TEST_CASE ("whoever is gone at the tick is left out")
{
    PooledUIUpdater updater;
    auto dying = std::make_unique<SafeChangeBroadcaster>();
    SafeChangeBroadcaster living;
    Counter listener;
    auto dyingListener = std::make_unique<Counter>();

    for (auto* b : { dying.get(), &living })
    {
        b->enablePooledUpdate (&updater);
        b->addChangeListener (dyingListener.get());
        b->addChangeListener (&listener);
        b->sendPooledChangeMessage();
    }

    dying.reset();
    dyingListener.reset();
    CHECK (waitUntil ([&] { return listener.numCalls > 0; }));
    CHECK (listener.numCalls == 1);

    // Removing all listeners leaves the pooled ones.
    living.removeAllChangeListeners();
    living.sendSynchronousChangeMessage();
    CHECK (listener.numCalls == 1);
    living.sendPooledChangeMessage();
    updater.timerCallback();
    CHECK (listener.numCalls == 2);

    living.removeChangeListener (&listener);
    living.sendPooledChangeMessage();
    updater.timerCallback();
    CHECK (listener.numCalls == 2);
}

TEST_CASE ("a listener may delete the broadcaster that calls it")
{
    PooledUIUpdater updater;
    Counter deleting, next;

    for (auto isPooled : { false, true })
    {
        auto broadcaster = std::make_unique<SafeChangeBroadcaster>();
        broadcaster->enablePooledUpdate (&updater);
        deleting.reaction = [&] (SafeChangeBroadcaster*) { broadcaster.reset(); };
        broadcaster->addChangeListener (&deleting);
        broadcaster->addChangeListener (&next);

        if (isPooled)
        {
            broadcaster->sendPooledChangeMessage();
            updater.timerCallback();
        }
        else
        {
            broadcaster->sendSynchronousChangeMessage();
        }

        CHECK (broadcaster == nullptr);
    }

    CHECK (deleting.numCalls == 2);
    CHECK (next.numCalls == 0);
}

TEST_CASE ("a broadcaster that finds the pool full can send again later")
{
    PooledUIUpdater updater;
    updater.suspendTimer (true);

    std::vector<std::unique_ptr<PooledUIUpdater::Broadcaster>> others;

    for (int i = 0; i < PooledUIUpdater::maxWaitingBroadcasters; ++i)
    {
        others.push_back (std::make_unique<PooledUIUpdater::Broadcaster>());
        others.back()->enablePooledUpdate (&updater);
        others.back()->sendPooledChangeMessage();
    }

    SafeChangeBroadcaster late;
    Counter listener;
    late.enablePooledUpdate (&updater);
    late.addChangeListener (&listener);
    late.sendPooledChangeMessage();
    updater.timerCallback();
    CHECK (listener.numCalls == 0);

    late.sendPooledChangeMessage();
    updater.timerCallback();
    CHECK (listener.numCalls == 1);
}

TEST_CASE ("synchronous messages call at once here and once later from other threads")
{
    SafeChangeBroadcaster broadcaster;
    Counter selfRemoving, next;
    selfRemoving.reaction = [&] (SafeChangeBroadcaster* b) { b->removeChangeListener (&selfRemoving); };
    broadcaster.addChangeListener (&selfRemoving);
    broadcaster.addChangeListener (&next);

    broadcaster.sendSynchronousChangeMessage();
    broadcaster.sendSynchronousChangeMessage();
    CHECK (selfRemoving.numCalls == 1);
    CHECK (next.numCalls == 2);

    std::thread ([&]
    {
        for (int i = 0; i < 10; ++i)
            broadcaster.sendSynchronousChangeMessage();
    }).join();

    CHECK (next.numCalls == 2);
    CHECK (waitUntil ([&] { return next.numCalls == 3; }));
    pumpMessages (20);
    CHECK (next.numCalls == 3);

    auto dying = std::make_unique<SafeChangeBroadcaster>();
    dying->addChangeListener (&next);
    dying->sendChangeMessage();
    dying.reset();
    pumpMessages (20);
    CHECK (next.numCalls == 3);
}

TEST_CASE ("simple timers tick from their construction until they stop")
{
    PooledUIUpdater updater;
    updater.suspendTimer (true);

    Ticks ticks (&updater), unbound (nullptr);
    auto dying = std::make_unique<Ticks> (&updater);
    ticks.start();
    dying.reset();

    updater.timerCallback();
    CHECK (ticks.numCalls == 1);

    ticks.stop();
    updater.timerCallback();
    CHECK (ticks.numCalls == 1);
    CHECK (unbound.numCalls == 0);

    // Timers may outlive their updater.
    auto shortLived = std::make_unique<PooledUIUpdater>();
    Ticks orphan (shortLived.get());
    shortLived.reset();
    orphan.stop();
}

TEST_CASE ("a suspended timer remembers its period")
{
    struct Timer : SuspendableTimer
    {
        void timerCallback() override { ++numCalls; }
        int numCalls = 0;
    } timer;

    timer.suspendTimer (true);
    timer.startTimer (1);
    pumpMessages (30);
    CHECK (timer.numCalls == 0);

    timer.suspendTimer (false);
    CHECK (waitUntil ([&] { return timer.numCalls > 0; }));

    timer.suspendTimer (true);
    timer.stopTimer();
    timer.suspendTimer (false);
    const auto numBefore = timer.numCalls;
    pumpMessages (30);
    CHECK (timer.numCalls == numBefore);
}

TEST_CASE ("updaters run on the message thread once for many triggers")
{
    struct Updater : LockfreeAsyncUpdater
    {
        void handleAsyncUpdate() override { ++numCalls; }
        int numCalls = 0;
    } updater;

    PooledUIUpdater pool;
    LockFreeUpdater caller (&pool), withoutFunction (&pool);
    int numCalls = 0;
    caller.function = [&] { ++numCalls; };

    std::thread ([&]
    {
        for (int i = 0; i < 10; ++i)
        {
            updater.triggerAsyncUpdate();
            caller.sendPooledChangeMessage();
            withoutFunction.sendPooledChangeMessage();
        }
    }).join();

    CHECK (waitUntil ([&] { return updater.numCalls > 0 && numCalls > 0; }));
    pumpMessages (70);
    CHECK (updater.numCalls == 1);
    CHECK (numCalls == 1);
}

TEST_CASE ("a delayed call comes once")
{
    int numCalls = 0;
    new DelayedFunctionCaller ([&] { ++numCalls; }, 5);
    CHECK (waitUntil ([&] { return numCalls > 0; }));
    pumpMessages (30);
    CHECK (numCalls == 1);
}

TEST_CASE ("file changes: a slow reader that tells of an older version last hears of the newer one")
{
    struct : FileChanges::Listener
    {
        void filesHaveChanged (const FileChanges::Files& files) override    { isBehind = files.isBehind (file, old); }

        const juce::File file = juce::File::createTempFile (".txt");
        FileVersion old;
        bool isBehind = false;
    } reader;

    const juce::SharedResourcePointer<FileChanges> changes;
    changes->addListener (&reader);
    reader.file.replaceWithText ("old");
    reader.old = DiskFile::findVersion (reader.file);
    reader.file.replaceWithText ("new one");
    changes->fileIsRead (reader.file, DiskFile::findVersion (reader.file));
    changes->fileIsRead (reader.file, reader.old);
    CHECK (waitUntil ([&] { return reader.isBehind; }));
    changes->removeListener (&reader);
    reader.file.deleteFile();
}
