#pragma once

#include "core/threads/NetworkLocks.h"

namespace scriptnode::test
{

/** The longest processor time for which any thread but the watched audio thread has held a network lock. Under the sanitizers it is
    always 0. */
class LockTimes
{
public:
    explicit LockTimes (const orva::NetworkLock&);
    ~LockTimes();

    double getLongestMilliseconds() const;

    /** The calling thread renders blocks: it may take its time. */
    static void ignoreThisThread();
};

} // namespace scriptnode::test
