#include "core/threads/LockHelpers.h"

#include "base/threads/TryToLock.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/threads/JavascriptThreadPool.h"
#include "core/threads/NetworkLocks.h"

namespace orva
{

bool LockHelpers::isLockedBySameThread (const MainController* controller, Type type) noexcept
{
    if (type == Type::MessageLock)
        return juce::MessageManager::existsAndIsLockedByCurrentThread();

    return controller->getKillStateHandler().lockHolders[(size_t) type].load() == juce::Thread::getCurrentThreadId();
}

LockHelpers::Mutex& LockHelpers::getMutex (MainController& controller, Type type)
{
    switch (type)
    {
        case Type::ScriptLock:      return controller.getJavascriptThreadPool().getLock();
        case Type::SampleLock:      return controller.getSampleManager().getLock();
        case Type::IteratorLock:    return controller.getIteratorLock();
        case Type::AudioLock:       return controller.getLock();
        case Type::MessageLock:
        case Type::TreeLock:
        case Type::NetworkLock:     break;
    }

    throw BadLockException { type };
}

bool LockHelpers::canTake (const MainController* controller, Type type) noexcept
{
    if (type == Type::MessageLock)
        return false;

    if (isLockedBySameThread (controller, type))
        return true;

    const auto isWorkerWithMessageLock = [&]
    {
        using Thread = KillStateHandler::TargetThread;
        const auto thread = controller->getKillStateHandler().getCurrentThread();

        return (thread == Thread::SampleLoadingThread || thread == Thread::ScriptingThread)
               && isLockedBySameThread (controller, Type::MessageLock);
    };

    const auto holdsHigherLock = [&]
    {
        for (auto higher = (int) type + 1; higher <= (int) Type::AudioLock; ++higher)
            if (isLockedBySameThread (controller, (Type) higher))
                return true;

        return false;
    };

    const auto mixesSampleAndIteratorLock = type == Type::IteratorLock && isLockedBySameThread (controller, Type::SampleLock);

    return ! (isWorkerWithMessageLock() || holdsHigherLock() || mixesSampleAndIteratorLock || holdsNetworkLocks());
}

//==============================================================================
LockHelpers::SafeLock::SafeLock (MainController* controller, Type t, bool useRealLock) : mainController (controller), type (t)
{
    if (! useRealLock || (type != Type::MessageLock && isLockedBySameThread (controller, type)))
        return;

    if (! canTake (controller, type))
        throw BadLockException { type };

    mutex = &getMutex (*controller, type);
    mutex->lock();
    setHolder (*controller, type, juce::Thread::getCurrentThreadId());
}

LockHelpers::SafeLock::~SafeLock() noexcept
{
    if (mutex != nullptr)
    {
        setHolder (*mainController, type, nullptr);
        mutex->unlock();
    }
}

//==============================================================================
LockHelpers::TryLock::TryLock (MainController& c, Type t, double seconds) noexcept
    : controller (c), type (t), mutex (getMutex (c, t)), locked (tryToLock (mutex, seconds))
{
    if (locked)
        previousHolder = setHolder (controller, type, juce::Thread::getCurrentThreadId());
}

LockHelpers::TryLock::~TryLock() noexcept
{
    if (locked)
    {
        setHolder (controller, type, previousHolder);
        mutex.unlock();
    }
}

juce::Thread::ThreadID LockHelpers::setHolder (MainController& controller, Type type, juce::Thread::ThreadID holder) noexcept
{
    return controller.getKillStateHandler().lockHolders[(size_t) type].exchange (holder);
}

} // namespace orva
