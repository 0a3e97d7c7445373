#pragma once

#include "core/threads/NetworkLocks.h"

namespace scriptnode::test
{

/** Whether threads that hold a network lock do what blocks must not wait for: allocate, free memory or wait for another lock. Those that render are
    watched by others. Under the sanitizers it sees nothing. */
class LockWatch
{
public:
    explicit LockWatch (const orva::NetworkLock&);
    ~LockWatch();

    /** The first time that it happened, with the place in the source, or nothing. */
    std::string getComplaint() const;

    /** The calling thread renders blocks. */
    static void ignoreThisThread();
};

} // namespace scriptnode::test
