#pragma once

#include "core/threads/LockHelpers.h"
#include "core/tree/Processor.h"

namespace orva
{

/** Keeps the audio thread and tree walks away while the lists of a module change. Modules that aren't rendered need no
    lock. Only pointers may move meanwhile: a block that comes now is silent. */
class ScopedTreeChange
{
public:
    explicit ScopedTreeChange (const Processor& p) : ScopedTreeChange (p.getMainController(), p.isInAudioTree()) {}

private:
    ScopedTreeChange (MainController* controller, bool isRendered)
        : iteratorLock (controller, LockHelpers::Type::IteratorLock, isRendered),
          audioLock (controller, LockHelpers::Type::AudioLock, isRendered)
    {
    }

    const LockHelpers::SafeLock iteratorLock, audioLock;
};

} // namespace orva
