#include <doctest/doctest.h>

#include <atomic>
#include <dlfcn.h>
#include <thread>
#include "base/system/DiskQuestion.h"

using namespace orva;

TEST_CASE ("a disk that answers late finds the library that has asked, though its host has unloaded that")
{
    auto* library = dlopen (DISK_LIBRARY, RTLD_NOW | RTLD_LOCAL);
    REQUIRE (library != nullptr);

    std::atomic<bool> hasReturned { false };
    reinterpret_cast<void (*) (std::atomic<bool>*)> (dlsym (library, "leaveWorkOnDisk")) (&hasReturned);
    CHECK (! hasReturned);
    dlclose (library);

    while (! hasReturned)
        std::this_thread::sleep_for (std::chrono::milliseconds (1));

    std::this_thread::sleep_for (std::chrono::milliseconds (50));      // the thread ends in code of the library
}
