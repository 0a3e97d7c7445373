/*
 * Registers as its own listener, so that change messages sent through it run its function.
 */
#include "base/notices/LockFreeUpdater.h"

namespace orva
{

LockFreeUpdater::LockFreeUpdater (PooledUIUpdater* updater)
{
    enablePooledUpdate (updater);
    addChangeListener (this);
}

LockFreeUpdater::~LockFreeUpdater()
{
    removeChangeListener (this);
}

void LockFreeUpdater::changeListenerCallback (SafeChangeBroadcaster*)
{
    // Calling an empty one would throw.
    if (function)
        function();
}

} // namespace orva
