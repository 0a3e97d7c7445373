// A library that a host unloads while the disk still holds up one of its threads.

#include "base/system/DiskQuestion.h"

#include <thread>

extern "C" __attribute__ ((visibility ("default"))) void leaveWorkOnDisk (std::atomic<bool>* hasReturned)
{
    const auto work = [hasReturned]
    {
        std::this_thread::sleep_for (std::chrono::milliseconds (200));
        *hasReturned = true;
    };

    orva::workOnDisk (work, [] { return false; });
}
