#include <doctest/doctest.h>
#include "core/controller/SampleManager.h"
#include "core/threads/JavascriptThreadPool.h"
#include "core/threads/LockHelpers.h"
#include "tests/core/TestRoot.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/Messages.h"
#include "tests/support/ShownMessage.h"

namespace orva::test
{

using Thread = KillStateHandler::TargetThread;
using Status = SafeFunctionCall::Status;

TEST_CASE ("kill state: five kinds of thread ask for silence and get it")
{
    HeadlessInstance instance;
    auto& root = instance.setRoot (std::make_unique<TestRoot> (&instance));
    auto& killState = instance.getKillStateHandler();
    instance.prepareForPlayback (48000.0, 512);

    constexpr int numCallsEach = 20;
    std::atomic<int> numAsked { 0 }, numServed { 0 }, numWhileRendering { 0 }, numOnWrongThread { 0 };

    const auto ask = [&] (Thread target)
    {
        ++numAsked;
        killState.deferToThread (&root.module, [&, target] (Processor*)
        {
            // The sample-loading thread does script work itself.
            const auto thread = killState.getCurrentThread();
            numOnWrongThread += thread == target || thread == Thread::SampleLoadingThread ? 0 : 1;

            for (int i = 0; i < 10; ++i)
            {
                numWhileRendering += root.isRendering ? 1 : 0;
                std::this_thread::yield();
            }

            ++numServed;
            return Status::OK;
        }, target);
    };

    std::atomic<int> numAskedByAudio { 0 };

    root.whileRendering = [&]
    {
        if (numAskedByAudio++ < numCallsEach)
            ask (Thread::SampleLoadingThread);
    };

    {
        const BackgroundAudio audio (instance);

        std::thread server ([&]
        {
            for (int i = 0; i < numCallsEach; ++i)
                ask (i % 2 == 0 ? Thread::SampleLoadingThread : Thread::ScriptingThread);
        });

        for (int i = 0; i < numCallsEach; ++i)
        {
            ask (Thread::SampleLoadingThread);
            ask (Thread::ScriptingThread);

            // Both worker threads ask in their turn, for themselves and for each other.
            killState.deferToThread (&root.module, [&] (Processor*)
            {
                ask (Thread::ScriptingThread);
                ask (Thread::SampleLoadingThread);
                return Status::OK;
            }, i % 2 == 0 ? Thread::SampleLoadingThread : Thread::ScriptingThread);
        }

        server.join();

        CHECK (waitUntil ([&] { return numServed == numAsked && numAskedByAudio >= numCallsEach; }, 60000));

        const auto numBlocks = audio.getNumBlocks();
        const auto hasResumed = [&] { return killState.getState() == KillStateHandler::State::Clear && audio.getNumBlocks() > numBlocks; };
        CHECK (waitUntil (hasResumed));
    }

    CHECK (numWhileRendering == 0);
    CHECK (numOnWrongThread == 0);
}

TEST_CASE ("kill state: work runs at once without audio, and never gets lost when the host stops asking for it")
{
    HeadlessInstance instance;
    auto& root = instance.setRoot (std::make_unique<TestRoot> (&instance));
    auto& killState = instance.getKillStateHandler();
    instance.prepareForPlayback (48000.0, 512);

    std::atomic<int> numServed { 0 };
    const auto count = [&] (Processor*) { ++numServed; return Status::OK; };

    CHECK (killState.deferToThread (&root.module, count, Thread::SampleLoadingThread));
    CHECK (numServed == 1);

    { const BackgroundAudio audio (instance); }

    // Nobody waits for a silence that no block brings.
    const auto start = juce::Time::getMillisecondCounter();

    for (int i = 0; i < 10; ++i)
        CHECK_FALSE (killState.deferToThread (&root.module, count, Thread::SampleLoadingThread));

    CHECK (waitUntil ([&] { return numServed == 11; }, 20000));
    CHECK (juce::Time::getMillisecondCounter() - start < 800);

    killState.setStateRestoreActive (true);
    CHECK (killState.deferToThread (&root.module, count, Thread::ScriptingThread));
    CHECK (numServed == 12);
}

TEST_CASE ("kill state: work for a module that has gone is dropped, and an abort keeps later work waiting")
{
    HeadlessInstance instance;
    auto& root = instance.setRoot (std::make_unique<TestRoot> (&instance));
    auto& killState = instance.getKillStateHandler();
    instance.prepareForPlayback (48000.0, 512);

    std::atomic<int> numServed { 0 };
    std::atomic<bool> mayGoOn { false };
    const auto count = [&] (Processor*) { ++numServed; return Status::OK; };
    const auto abort = [&] (Processor*) -> Status { while (! mayGoOn) std::this_thread::yield(); throw AbortSignal(); };

    const BackgroundAudio audio (instance);
    auto mortal = std::make_unique<TestScriptModule> (&instance);

    killState.deferToThread (&root.module, abort, Thread::SampleLoadingThread);
    killState.deferToThread (mortal.get(), count, Thread::SampleLoadingThread);
    killState.deferToThread (&root.module, count, Thread::SampleLoadingThread);
    mortal.reset();
    mayGoOn = true;

    CHECK (waitUntil ([&] { return ! instance.getSampleManager().isPreloading(); }));
    CHECK (numServed == 0);

    killState.deferToThread (&root.module, count, Thread::SampleLoadingThread);
    CHECK (waitUntil ([&] { return numServed == 2; }));
}

//==============================================================================
TEST_CASE ("kill state: when memory runs out, that call fails with a message, and those behind it run")
{
    HeadlessInstance instance;
    auto& root = instance.setRoot (std::make_unique<TestRoot> (&instance));
    auto& killState = instance.getKillStateHandler();
    const ShownMessage message (instance);

    std::atomic<int> numServed { 0 };
    const auto fail = [&] (Processor*) -> Status { throw std::bad_alloc(); };
    const auto count = [&] (Processor*) { ++numServed; return Status::OK; };
    const auto deferBoth = [&]
    {
        killState.deferToThread (&root.module, fail, Thread::SampleLoadingThread);
        killState.deferToThread (&root.module, count, Thread::SampleLoadingThread);
    };

    deferBoth();
    CHECK (numServed == 1);
    instance.prepareForPlayback (48000.0, 512);
    const BackgroundAudio audio (instance);
    deferBoth();
    CHECK (waitUntil ([&] { return numServed == 2; }));
    CHECK (waitUntil ([&] { return message.text.endsWith ("there isn't enough memory"); }));
}

TEST_CASE ("locks: taken upwards only, and never sample and iterator lock together")
{
    HeadlessInstance instance;
    using Type = LockHelpers::Type;

    struct { Type outer, inner; bool allowed; } cases[]
    {
        { Type::ScriptLock, Type::SampleLock, true },
        { Type::ScriptLock, Type::AudioLock, true },
        { Type::IteratorLock, Type::AudioLock, true },
        { Type::SampleLock, Type::AudioLock, true },
        { Type::AudioLock, Type::AudioLock, true },
        { Type::AudioLock, Type::ScriptLock, false },
        { Type::AudioLock, Type::IteratorLock, false },
        { Type::IteratorLock, Type::SampleLock, false },
        { Type::SampleLock, Type::IteratorLock, false },
        { Type::SampleLock, Type::MessageLock, false }
    };

    for (const auto& c : cases)
    {
        CAPTURE ((int) c.outer);
        CAPTURE ((int) c.inner);

        const LockHelpers::SafeLock outer (&instance, c.outer);
        auto refused = false;

        try                                              { const LockHelpers::SafeLock inner (&instance, c.inner); }
        catch (const LockHelpers::BadLockException& e)   { refused = e.requested == c.inner; }

        CHECK (refused != c.allowed);
        CHECK (LockHelpers::isLockedBySameThread (&instance, c.outer));
    }

    // Two threads of one kind exclude each other all the same.
    auto isAlone = std::make_unique<std::atomic<bool>> (true);
    std::atomic<bool> overlapped { false };

    const auto work = [&]
    {
        for (int i = 0; i < 2000; ++i)
        {
            const LockHelpers::SafeLock lock (&instance, Type::IteratorLock);
            overlapped = overlapped || ! isAlone->exchange (false);
            *isAlone = true;
        }
    };

    std::thread first (work), second (work);
    first.join();
    second.join();
    CHECK_FALSE (overlapped);
}

} // namespace orva::test
