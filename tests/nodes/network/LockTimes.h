#pragma once

#include "core/threads/NetworkLocks.h"

namespace scriptnode::test
{

/** For how much processor time threads hold a network lock, other than those that render. Under the sanitizers it is always 0. */
class LockTimes
{
public:
    explicit LockTimes (const orva::NetworkLock&);
    ~LockTimes();

    double getLongestMilliseconds() const;

    /** How often it was more than 0.1 ms. On a busy machine interrupts bring one or two of these among thousands. */
    int getNumTooLong() const;

    /** The calling thread renders blocks: it may take its time. */
    static void ignoreThisThread();
};

} // namespace scriptnode::test
