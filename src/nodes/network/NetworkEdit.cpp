#include "nodes/network/NetworkEdit.h"
#include "core/controller/MainController.h"
#include "core/threads/LockFreeDispatcher.h"
#include "core/tree/Processor.h"
#include "nodes/network/DspNetwork.h"
#include "nodes/network/GraphUpdate.h"

namespace scriptnode
{

NetworkLink::NetworkLink (DspNetwork& n, MainController& c, bool polyphonic) : NetworkThreads (polyphonic), network (&n), controller (c) {}

bool NetworkLink::isOnAudioThread() const noexcept
{
    return networkLock.isHeldByThisThread()
           || controller.getKillStateHandler().isOnAudioThread();
}

//==============================================================================
NetworkEdit::NetworkEdit (NetworkLink& l) : link (&l)
{
    link->treeLock->enter();

    if (++link->editDepth == 1 && link->network != nullptr && link->followingThread == juce::Thread::getCurrentThreadId())
        link->network->history.record();
}

NetworkEdit::~NetworkEdit()
{
    const auto isOutermost = link->editDepth == 1;

    // Still part of the edit, since the graph may correct its tree.
    if (isOutermost && link->network != nullptr)
    {
        GraphUpdate (*link->network).run();

        // Changes by macro parameters belong to the step.
        if (link->isEditRecorded)
        {
            link->network->storeRequests();
            GraphUpdate (*link->network).run();
            link->network->history.stopRecording();
        }
    }

    std::vector<std::function<void()>> functions;
    auto wasRecorded = false;

    if (isOutermost)
    {
        wasRecorded = std::exchange (link->isEditRecorded, false);
        functions.swap (link->afterwards);
    }

    --link->editDepth;
    link->treeLock->exit();

    if (functions.empty())
        return;

    const auto followedBefore = link->followingThread.get();

    if (wasRecorded)
        link->followingThread = juce::Thread::getCurrentThreadId();

    for (const auto& function : functions)
        function();

    link->followingThread = followedBefore;
}

void NetworkEdit::callAfterwards (NetworkLink& link, std::function<void()> function)
{
    jassert (link.editDepth > 0 && link.treeLock->isHeldByThisThread());
    link.afterwards.push_back (std::move (function));
}

void NetworkEdit::run (NetworkLink& link, std::function<void (DspNetwork&)> change)
{
    if (! link.isOnAudioThread())
    {
        if (const NetworkEdit edit (link); link.network != nullptr)
            change (*link.network);

        return;
    }

    const NetworkLock::ScopedLockType lock (link.networkLock);

    if (link.network == nullptr)
        return;

    const auto later = [linkToUse = NetworkLink::Ptr (&link), change = std::move (change)] (Dispatchable*)
    {
        run (*linkToUse, change);
        return Dispatchable::Status::OK;
    };

    link.controller.getLockFreeDispatcher().callOnMessageThread (link.network->getProcessor(), later);
}

} // namespace scriptnode
