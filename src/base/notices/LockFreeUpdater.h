#pragma once

#include "base/notices/SafeChangeBroadcaster.h"

namespace orva
{

/** Runs one function on the message thread whenever it is sent a message: `sendPooledChangeMessage` from the audio
    thread, `sendSynchronousChangeMessage` from others. A class that has work of its own there derives from LockfreeAsyncUpdater. */
class LockFreeUpdater : public SafeChangeBroadcaster,
                        public SafeChangeListener
{
public:
    explicit LockFreeUpdater (PooledUIUpdater*);
    ~LockFreeUpdater() override;

    void changeListenerCallback (SafeChangeBroadcaster*) override;

    /** Set it before the first message. */
    std::function<void()> function;
};

} // namespace orva
